#include "level/animations/powers/SuperPowerAnimation.h"

#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"

#include <algorithm>

namespace hollyfen {

namespace {
constexpr double longestEffect = 3; // seconds
}

SuperPowerAnimation::SuperPowerAnimation(BubbleCell& epicentre, std::optional<Positions> affected)
    : epicentre_(epicentre), fieldContainer_(*BubbleField::getInstance()), affectedCells_(std::move(affected)) {}

void SuperPowerAnimation::claim() {
    if (!affectedCells_) return;
    defineVulnerableCells();
    defineVulnerableItems();
}

void SuperPowerAnimation::defineVulnerableItems() {
    claimWhere([](const BaseBall& piece) { return piece.isPrimitive(); });
}

void SuperPowerAnimation::claimWhere(const std::function<bool(const BaseBall&)>& wanted) {
    for (const BubblePosition& position : *affectedCells_) {
        const BallPtr& piece = fieldContainer_.getCellByPosition(position).ball();
        if (!piece || piece->affectedBySuperPower || !wanted(*piece)) continue;
        piece->affectedBySuperPower = true;
        vulnerableItems_.push_back(piece);
    }
}

bool SuperPowerAnimation::hasClaimed(const BallPtr& piece) const {
    return std::ranges::find(vulnerableItems_, piece) != vulnerableItems_.end();
}

void SuperPowerAnimation::complete() {
    if (std::exchange(completed_, true)) return;
    dispatch(COMPLETE);
}

// In the background timers go on while the pictures stand still; they still need this one when the game is back.
void SuperPowerAnimation::leave() {
    animationClock().after(longestEffect, this, [this] { releaseEffect(*this); });
}

void SuperPowerAnimation::completeAndLeave() {
    complete();
    leave();
}

} // namespace hollyfen
