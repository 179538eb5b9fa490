#pragma once

#include "assets/AssetsLoader.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The startup screen, which is visible while the game is loading: a background picture with the title, a status text, the
// percentage and a progress bar. If the screen has a different shape than the picture, the upper part or the sides of the picture
// are cut off.
class PreloaderMobInt : public Container, public LoadingPicture {
public:
    void layOut(); // adapts the startup screen to the current screen size

    void setInfo(const std::string& text) override;
    void setPercents(int percents) override;
    void setProgress(int frame) override;
    int progress() const override { return frame_; }
    // Removes the text field "Loading..." from the startup screen and returns the text field, so that LevelLoadingPanel can use
    // it again. Returns null if there is no such text field.
    std::shared_ptr<rt::Text> takeBigText();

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
