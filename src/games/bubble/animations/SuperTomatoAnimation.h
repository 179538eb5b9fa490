#pragma once

#include "games/bubble/animations/SuperPowerAnimation.h"

namespace hollyfen {

// A wave over three rows and three columns.
class SuperTomatoAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start() { rt::timers().after(1000, this, [this] { complete(); }); } // Not built yet.
};

} // namespace hollyfen
