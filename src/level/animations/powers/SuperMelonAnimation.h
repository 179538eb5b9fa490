#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"
#include "runtime/display/Picture.h"

#include <array>

namespace hollyfen {

// An earthquake in four strikes. Each strike reaches farther than the one before.
class SuperMelonAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

protected:
    void defineVulnerableItems() override; // claims cherry bombs and bugs, too

private:
    static constexpr int strikes = 4;
    void sortIntoRings();
    void strike(int number);
    bool lift(int number); // returns true if any piece left the ground
    void breakGround(int number);

    std::array<Positions, strikes> rings_; // cells by distance; the last ring has only the farthest cells
    rt::PicturePtr crack_, dust_;
    int struck_ = 0;
};

} // namespace hollyfen
