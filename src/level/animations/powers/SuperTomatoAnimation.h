#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// A blast, and waves along three rows and three columns. The waves continue after the animation has ended.
class SuperTomatoAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

private:
    void sendWave(double angle, int cells);
};

} // namespace hollyfen
