#pragma once

#include "games/bubble/animations/SuperPowerAnimation.h"

namespace hollyfen {

// Vines along row and column.
class LBombAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start() { rt::timers().after(280, this, [this] { complete(); }); } // Not built yet.
};

} // namespace hollyfen
