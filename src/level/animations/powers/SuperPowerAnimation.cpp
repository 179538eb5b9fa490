#include "level/animations/powers/SuperPowerAnimation.h"

#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"

#include <algorithm>

namespace hollyfen {

SuperPowerAnimation::SuperPowerAnimation(BubbleCell& epicentre, std::optional<Positions> affected)
    : epicentre_(epicentre), fieldContainer_(*BubbleField::getInstance()), affectedCells_(std::move(affected)) {}

void SuperPowerAnimation::reservePieces() {
    if (affectedCells_) defineVulnerableItems();
}

// "Vulnerable items" are the pieces that the power hits. This function reserves them, so that no other animation moves them.
void SuperPowerAnimation::defineVulnerableItems() {
    reservePiecesWhere([](const BaseBall& piece) { return piece.isPrimitive(); });
}

void SuperPowerAnimation::reservePiecesWhere(const std::function<bool(const BaseBall&)>& wanted) {
    for (const BubblePosition& position : *affectedCells_) {
        const BallPtr& piece = fieldContainer_.getCellByPosition(position).ball();
        if (!piece || piece->affectedBySuperPower || !wanted(*piece)) continue;
        piece->affectedBySuperPower = true;
        vulnerableItems_.push_back(piece);
    }
}

// Each piece is reserved by at most one animation, and only this animation may move it.
bool SuperPowerAnimation::mayMove(const BallPtr& piece) const {
    return std::ranges::find(vulnerableItems_, piece) != vulnerableItems_.end();
}

} // namespace hollyfen
