#pragma once

#include "games/bubble/animations/SuperPepperAnimation.h"

namespace hollyfen {

// Clouds out of an opened box.
class BoxExplosionAnimation : public SuperPepperAnimation {
public:
    BoxExplosionAnimation(BubbleCell& epicentre, std::optional<Positions> affected, bool good = true)
        : SuperPepperAnimation(epicentre, std::move(affected)), good_(good) {}

private:
    bool good_;
};

} // namespace hollyfen
