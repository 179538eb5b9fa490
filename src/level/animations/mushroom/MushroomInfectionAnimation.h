#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// A ripe mushroom sends spores to other cells, where new mushrooms grow. The turn continues meanwhile, but ignores the cells that
// the spores have not reached yet. Only the end of the turn waits for the spores.
class MushroomInfectionAnimation : public SuperPowerAnimation {
public:
    static constexpr double FLY_TIME = 0.5;
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

private:
    void spurt(int spurtID, BubbleCell& target);
};

} // namespace hollyfen
