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
    // Reserves the plain vegetables that count towards a level target, so that no other animation changes them.
    void defineVulnerableItems() override;

private:
    void sortAffectedTargetsByType();
    void showSpellForType(int type);
    void applyBlessingToType(int type);

    std::map<int, Positions> groups_; // cells whose pieces have not received the extra value yet, by type of piece
    int spells_ = 0;                  // number of magic words on the screen, including those that will appear soon
};

} // namespace hollyfen
