#pragma once

#include "runtime/display/Sprite.h"

#include <memory>

namespace hollyfen {

class Main;
class PreloaderMobInt;

// Shows the loading screen over everything else with a percentage that creeps towards a target, and fades it out over the game in
// the end.
class HollyfenLauncher : public rt::Sprite {
protected:
    void created() override;
    virtual void initPreloader();
    virtual void startGame() = 0; // the display engine stands
    virtual void loadingFinish();

    void setPercents(double percents);
    void raiseTarget(int by);

    std::shared_ptr<PreloaderMobInt> preloader_;
    std::shared_ptr<Main> game_;
    double percents_ = 0;
    int maxPercents = 0;

private:
    void init();
    void initRenderer();
    void layOut();
    void onEnterFrame();
    void fadeToGame();
};

} // namespace hollyfen
