#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// Sends rays along the row and the column, and shows a glow on the bomb.
class LBombAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

private:
    void shootRays(int vegetable);
    void glow(int vegetable);
};

} // namespace hollyfen
