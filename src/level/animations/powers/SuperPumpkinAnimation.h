#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

#include <map>

namespace hollyfen {

// Raises the value of all pieces that are level targets, and shows a magic word for each type.
class SuperPumpkinAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

protected:
    // Reserves all plain vegetables that count towards a level target.
    void defineVulnerableItems() override;

private:
    void sortAffectedTargetsByType();
    void showSpellForType(int type);
    void applyBlessingToType(int type);

    std::map<int, Positions> groups_; // cells whose pieces have not received the extra value yet, by type of piece
    int spells_ = 0;                  // number of spells that have not disappeared yet
};

} // namespace hollyfen
