#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// The explosion of an L bomb: rays of light shoot along the bomb's row and column, and the bomb glows.
class LBombAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

private:
    void shootRays(int vegetable);
    void showGlow(int vegetable);
};

} // namespace hollyfen
