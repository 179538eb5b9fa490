#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// Lightning strikes every piece of one type.
class SuperAubergineAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

private:
    std::vector<Positions> sortTargetsByQuarters() const; // without empty quarters
};

} // namespace hollyfen
