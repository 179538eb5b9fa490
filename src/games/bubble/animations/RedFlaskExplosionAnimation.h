#pragma once

#include "games/bubble/animations/SuperPepperAnimation.h"

namespace hollyfen {

// Drops that spoil.
class RedFlaskExplosionAnimation : public SuperPepperAnimation {
public:
    using SuperPepperAnimation::SuperPepperAnimation;
};

} // namespace hollyfen
