#pragma once

#include "games/bubble/animations/SuperPepperAnimation.h"

namespace hollyfen {

// Drops that help.
class GreenFlaskExplosionAnimation : public SuperPepperAnimation {
public:
    using SuperPepperAnimation::SuperPepperAnimation;
};

} // namespace hollyfen
