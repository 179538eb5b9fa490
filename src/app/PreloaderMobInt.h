#pragma once

#include "assets/AssetsLoader.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The loading screen: background, title, a line that says what is done, the percentage and its bar. It covers the screen, upright
// or on its side, and rests on the lower edge.
class PreloaderMobInt : public Container, public LoadingPicture {
public:
    void layOut(); // for the present screen

    void setInfo(const std::string& text) override;
    void setPercents(int percents) override;
    void setProgress(int frame) override;
    int progress() const override { return frame_; }
    std::shared_ptr<rt::Text> takeBigText(); // for whoever shows "Loading..." from now on

protected:
    void created() override;
    std::string parseUIClass() const override;

private:
    void showState();

    std::string drawn_; // the layout in use
    std::string info_;
    int percents_ = 0, frame_ = 1;
};

} // namespace hollyfen
