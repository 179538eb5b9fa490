#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// A ripe mushroom sends spores to other cells, where new mushrooms grow. The turn continues while the spores fly, but the target
// cells stay blocked until the spores arrive. The level cannot end before that.
class MushroomInfectionAnimation : public SuperPowerAnimation {
public:
    static constexpr double FLY_TIME = 0.5;
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

private:
    void spurt(int spurtID, BubbleCell& target);
};

} // namespace hollyfen
