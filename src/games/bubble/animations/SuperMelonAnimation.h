#pragma once

#include "games/bubble/animations/SuperPowerAnimation.h"

namespace hollyfen {

// An earthquake under the whole field.
class SuperMelonAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start() { rt::timers().after(2200, this, [this] { complete(); }); } // Not built yet.
};

} // namespace hollyfen
