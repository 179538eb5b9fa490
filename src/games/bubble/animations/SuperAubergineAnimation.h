#pragma once

#include "games/bubble/animations/SuperPowerAnimation.h"

namespace hollyfen {

// Lightning to every piece of one kind.
class SuperAubergineAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start() { rt::timers().after(1000, this, [this] { complete(); }); } // Not built yet.
};

} // namespace hollyfen
