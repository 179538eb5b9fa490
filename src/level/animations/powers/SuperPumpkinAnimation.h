#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

#include <map>

namespace hollyfen {

// The power of the super pumpkin: all pieces that count towards a level target gain value, one type of piece after the other. For
// each type, a magic word rises over the field.
class SuperPumpkinAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

protected:
    void defineVulnerableItems() override; // selects plain vegetables that count towards a level target

private:
    void sortAffectedTargetsByType();
    void showSpellForType(int type);
    void applyBlessingToType(int type);

    std::map<int, Positions> groups_; // cells whose pieces have not gained value yet, by type of piece
    int spells_ = 0;                  // number of spells that are visible or still to come
};

} // namespace hollyfen
