#pragma once

#include "games/bubble/animations/SuperPowerAnimation.h"

namespace hollyfen {

// Seeds that turn pieces into bombs.
class SuperPepperAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start() { rt::timers().after(1000, this, [this] { complete(); }); } // Not built yet.
};

} // namespace hollyfen
