#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// The pieces of a match fly into the piece that becomes special.
class SoulAbsorbAnimation : public SuperPowerAnimation {
public:
    static constexpr double ABSORB_TIME_DEFAULT = 0.3; // seconds
    SoulAbsorbAnimation(BubbleCell& epicentre, std::vector<BallPtr> parts, double seconds = ABSORB_TIME_DEFAULT);
    void start(); // completes on the next frame if there are no parts

private:
    void absorb(const BallPtr& soul);
    void putBack(const BallPtr& piece);

    std::vector<BallPtr> parts_;
    double seconds_;
};

} // namespace hollyfen
