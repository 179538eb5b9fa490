#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// A ripe mushroom sends spores to other cells and turns them into mushrooms. The end of a turn waits while cells are still to
// come. Not built yet.
class MushroomInfectionAnimation : public SuperPowerAnimation {
public:
    static inline int currentInfectionsLength = 0; // cells still to come; every level starts at 0
    using SuperPowerAnimation::SuperPowerAnimation;
    void start() {
        rt::timers().after(500, this, [this] { complete(); });
    }
};

} // namespace hollyfen
