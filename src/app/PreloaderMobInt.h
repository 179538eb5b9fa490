#pragma once

#include "assets/AssetsLoader.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The startup screen: a picture with the game's title, a status text, the percentage and a progress bar.
class PreloaderMobInt : public Container, public LoadingProgressView {
public:
    void layOut(); // adapts the startup screen to the current screen size

    void setStatusText(const std::string& text) override;
    void setProgressText(int percents) override;
    void setProgress(int frame) override;
    // Moves the text field "Loading..." out of the startup screen, so that LevelLoadingPanel can use it. Returns null if there is
    // none.
    std::shared_ptr<rt::Text> takeLoadingText();

protected:
    void onCreated() override;
    std::string parseUIClass() const override;

private:
    void placeTitle(double fittingScale);
    void showProgress();

    std::string layoutName_;
    std::string statusText_;
    int percentForText_ = 0, percentForBar_ = 1;
};

} // namespace hollyfen
