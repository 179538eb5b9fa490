#pragma once

#include "games/bubble/animations/SuperPowerAnimation.h"

namespace hollyfen {

// Blesses the pieces that count for a target.
class SuperPumpkinAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start() { rt::timers().after(100, this, [this] { complete(); }); } // Not built yet.
};

} // namespace hollyfen
