#pragma once

#include "runtime/display/Sprite.h"

#include <memory>

namespace hollyfen {

class Main;
class PreloaderMobInt;

// Shows the startup screen while the game is loading, and then fades to the game.
class HollyfenLauncher : public rt::Sprite {
protected:
    void onCreated() override;
    virtual void initPreloader();
    virtual void startGame() = 0; // called when the startup screen is visible; starts loading the game
    virtual void loadingFinish();

    void setProgress(double percents);
    void advanceProgressBar(int percents); // lets the bar move on gradually by this many percent

    std::shared_ptr<PreloaderMobInt> preloader_;
    std::shared_ptr<Main> game_;
    double progressPercent_ = 0;
    int maxPercents = 0; // the progress bar moves towards this percentage

private:
    void init();
    void initRenderer();
    void layOut();
    void onEnterFrame();
    void fadeToGame();
};

} // namespace hollyfen
