/*
 * Gives the super power animations their common course: claim() marks the pieces they may affect,
 * complete() dispatches COMPLETE, and leave() releases the object some seconds later. The two ends
 * are separate, so the effect can stay on view after listeners have been told.
 */
#include "games/bubble/animations/SuperPowerAnimation.h"

#include "games/bubble/BubbleField.h"
#include "games/bubble/balls/BaseBall.h"

#include <algorithm>

namespace hollyfen {

namespace {
constexpr double longestEffect = 3; // seconds
}

SuperPowerAnimation::SuperPowerAnimation(BubbleCell& epicentre, std::optional<Positions> affected)
    : _epicentre(epicentre), _fieldContainer(*BubbleField::getInstance()), _affectedCells(std::move(affected)) {}

void SuperPowerAnimation::claim() {
    // claimWhere() dereferences the cells unchecked and relies on this test.
    if (!_affectedCells) return;
    defineVulnerableCells();
    defineVulnerableItems();
}

void SuperPowerAnimation::defineVulnerableItems() {
    claimWhere([](const BaseBall& piece) { return piece.isPrimitive(); });
}

void SuperPowerAnimation::claimWhere(const std::function<bool(const BaseBall&)>& wanted) {
    for (const BubblePosition& position : *_affectedCells) {
        const BallPtr& piece = _fieldContainer.getCellByPosition(position).ball();
        // The mark keeps a second super power from claiming the same piece;
        // BaseBall::doTransform() takes it off again.
        if (!piece || piece->affectedBySuperPower || !wanted(*piece)) continue;
        piece->affectedBySuperPower = true;
        _vulnerableItems.push_back(piece);
    }
}

bool SuperPowerAnimation::hasClaimed(const BallPtr& piece) const {
    return std::ranges::find(_vulnerableItems, piece) != _vulnerableItems.end();
}

void SuperPowerAnimation::complete() {
    // Listeners hear COMPLETE once, however often this is called.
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
