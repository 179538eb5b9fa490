#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

#include <map>

namespace hollyfen {

// The power of the super pumpkin: raises the value of all pieces that count towards a level target. For each type of piece, a
// magic word appears.
class SuperPumpkinAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

protected:
    // Reserves the plain vegetables that count towards a level target, so that no other animation changes them.
    void defineVulnerableItems() override;

private:
    void sortAffectedTargetsByType();
    void showSpellForType(int type);
    void applyBlessingToType(int type);

    std::map<int, Positions> groups_; // cells whose pieces still have their old value, by type of piece
    int spells_ = 0;                  // number of spells that are visible or still to come
};

} // namespace hollyfen
