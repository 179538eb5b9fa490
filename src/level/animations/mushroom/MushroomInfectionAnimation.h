#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// A ripe mushroom sends spores to other cells and turns them into mushrooms. The turn goes on meanwhile, round the cells that are
// still to come; only its end waits for them.
class MushroomInfectionAnimation : public SuperPowerAnimation {
public:
    static constexpr double FLY_TIME = 0.5;
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

private:
    void spurt(int spurtID, BubbleCell& target);
};

} // namespace hollyfen
