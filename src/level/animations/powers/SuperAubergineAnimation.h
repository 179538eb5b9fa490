#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// Lightning to every piece of one kind.
class SuperAubergineAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

private:
    std::vector<Positions> sortTargetsByQuarters() const; // without empty ones
};

} // namespace hollyfen
