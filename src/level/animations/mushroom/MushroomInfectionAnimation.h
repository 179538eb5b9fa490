#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// A ripe mushroom sends spores to other cells, where new mushrooms grow. The level cannot end while the spores fly.
class MushroomInfectionAnimation : public SuperPowerAnimation {
public:
    static constexpr double FLY_TIME = 0.5;
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

private:
    void shootSpores(int spurtID, BubbleCell& target);
};

} // namespace hollyfen
