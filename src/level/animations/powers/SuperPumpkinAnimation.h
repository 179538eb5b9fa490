#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

#include <map>

namespace hollyfen {

// Makes all pieces that count for a target worth more, one type after the other. For each type, a spell rises over the field.
class SuperPumpkinAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

protected:
    void defineVulnerableItems() override; // claims only pieces that count for a target

private:
    void sortAffectedTargetsByType();
    void showSpellForType(int type);
    void applyBlessingToType(int type);

    std::map<int, Positions> groups_; // by type; a type is removed when it has got its spell
    int spells_ = 0;                  // number of spells that are visible or still to come
};

} // namespace hollyfen
