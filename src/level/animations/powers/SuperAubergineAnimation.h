#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// The power of the super aubergine: lightning strikes all pieces of one type.
class SuperAubergineAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

private:
    std::vector<Positions> sortTargetsByQuarters() const; // one entry for each quarter of the field that contains targets
};

} // namespace hollyfen
