#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// The power of the super tomato: an explosion, and a wave in each of the four directions. The turn does not wait for the waves.
class SuperTomatoAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

private:
    void sendWave(double angle, int cells);
};

} // namespace hollyfen
