#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

#include <map>

namespace hollyfen {

// Blesses the kinds of pieces that count for a target, one after the other: a spell rises, and each piece is worth more.
class SuperPumpkinAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    void start();

protected:
    void defineVulnerableItems() override; // only what counts

private:
    void sortAffectedTargetsByType();
    void showSpellForType(int type);
    void applyBlessingToType(int type);

    std::map<int, Positions> groups_; // by kind, until it is blessed
    int spells_ = 0;                  // still on the screen or to come
};

} // namespace hollyfen
