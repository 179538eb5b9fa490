#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"
#include "runtime/display/Picture.h"

#include <array>

namespace hollyfen {

// The power of the super melon: an earthquake with four strikes. Each strike reaches farther than the previous strike.
class SuperMelonAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

protected:
    // Reserves plain vegetables, cherry bombs and bugs, so that no other animation moves them.
    void defineVulnerableItems() override;

private:
    static constexpr int strikeCount = 4;
    void sortCellsIntoRings();
    void strike(int number);
    bool throwPiecesUp(int strikeNumber); // returns true if any piece was thrown into the air
    void crackGround(int strikeNumber);

    // The affected cells in groups, from the nearest group to the farthest. Each strike reaches one group more than the previous
    // strike.
    std::array<Positions, strikeCount> cellsByRing_;
    rt::PicturePtr crack_, dust_;
    int strikesDone_ = 0;
};

} // namespace hollyfen
