#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

#include <map>

namespace hollyfen {

// The super pumpkin raises the value of all pieces that are level targets. For each type of piece, a spell appears: an icon with
// a magic word.
class SuperPumpkinAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

protected:
    // Reserves the vegetables that count towards a level target, so that no other animation changes them. Does not reserve bombs
    // and other special pieces.
    void defineVulnerableItems() override;

private:
    void sortAffectedTargetsByType();
    void showSpellForType(int type);
    void onSpellFaded();
    void applyBlessingToType(int type);

    // For each type of piece: the cells whose pieces will soon get an extra value, so that each of them counts as several pieces.
    std::map<int, Positions> remainingCellsByVegetable_;
    int remainingSpellCount_ = 0; // spells that are visible now or will still appear
};

} // namespace hollyfen
