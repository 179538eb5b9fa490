#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// A ripe mushroom sends spores to other cells and turns them into mushrooms. The field waits for it while cells are still to
// come. Not built yet.
class MushroomInfectionAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start() {
        rt::timers().after(500, this, [this] { completeAndLeave(); });
    }
};

} // namespace hollyfen
