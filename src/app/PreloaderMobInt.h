#pragma once

#include "assets/AssetsLoader.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The loading screen: background, title, status text, percentage and progress bar. It covers the whole screen in both
// orientations and is aligned with the bottom edge.
class PreloaderMobInt : public Container, public LoadingPicture {
public:
    void layOut(); // for the current screen size

    void setInfo(const std::string& text) override;
    void setPercents(int percents) override;
    void setProgress(int frame) override;
    int progress() const override { return frame_; }
    std::shared_ptr<rt::Text> takeBigText(); // removes the text "Loading..." so that another object can show it

protected:
    void created() override;
    std::string parseUIClass() const override;

private:
    void showState();

    std::string drawn_; // name of the current layout
    std::string info_;
    int percents_ = 0, frame_ = 1;
};

} // namespace hollyfen
