#include "games/bubble/animations/SuperPowerAnimation.h"

#include "games/bubble/BubbleField.h"
#include "games/bubble/balls/BaseBall.h"

namespace hollyfen {

SuperPowerAnimation::SuperPowerAnimation(BubbleCell& epicentre, std::optional<Positions> affected)
    : _epicentre(epicentre), _fieldContainer(*BubbleField::getInstance()), _affectedCells(std::move(affected)) {}

void SuperPowerAnimation::claim() {
    if (!_affectedCells) return;
    defineVulnerableCells();
    defineVulnerableItems();
}

void SuperPowerAnimation::defineVulnerableItems() {
    for (const BubblePosition& position : *_affectedCells) {
        const BallPtr& piece = _fieldContainer.getCellByPosition(position).ball();
        if (!piece || !piece->isPrimitive() || piece->affectedBySuperPower) continue;
        piece->affectedBySuperPower = true;
        _vulnerableItems.push_back(piece);
    }
}

void SuperPowerAnimation::complete() {
    if (std::exchange(completed_, true)) return;
    dispatch(COMPLETE);
}

} // namespace hollyfen
