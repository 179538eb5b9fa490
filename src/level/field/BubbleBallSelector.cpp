#include "level/field/BubbleBallSelector.h"

#include "assets/Root3dAsset.h"
#include "level/AtlasTextures.h"
#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/cells/BubbleCell.h"
#include "runtime/anim/Clock.h"

namespace hollyfen {

namespace {

constexpr double restingScale = 1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN;
constexpr double pulseScale = 1.2, pulseSeconds = 1;

std::shared_ptr<BubbleBallSelector>& currentSelectionRing() {
    static std::shared_ptr<BubbleBallSelector> ring;
    return ring;
}

} // namespace

BubbleBallSelector& BubbleBallSelector::instance() {
    if (!currentSelectionRing()) currentSelectionRing() = rt::make<BubbleBallSelector>();
    return *currentSelectionRing();
}

void BubbleBallSelector::setInstance(std::shared_ptr<BubbleBallSelector> ring) {
    const std::shared_ptr<BubbleBallSelector> oldRing = std::exchange(currentSelectionRing(), std::move(ring));
    if (oldRing && oldRing != currentSelectionRing()) oldRing->destroy();
}

// Called when the ring is created. It appears around the piece that the player has selected.
void BubbleBallSelector::onCreated() {
    selectionIcon_ = add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "cellSelection")));

    // Put the centre of the picture in the middle of the cell. When the ring pulsates, it then grows evenly to all sides.
    const rt::Point centre = selectionIcon_->localBounds().centre();
    selectionIcon_->setPivot(centre.x, centre.y);
    selectionIcon_->setPosition(BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0);
    selectionIcon_->setScale(restingScale);

    // Let touches pass through the ring to the piece. Hide the ring until the player selects a piece.
    setTouchable(false);
    setVisible(false);
}

void BubbleBallSelector::select(BaseBall& piece) {
    setPosition(piece.x(), piece.y());
    startPulse();
}

void BubbleBallSelector::selectOnCell(const BubbleCell* cell) {
    if (!cell) return;
    setPosition(cell->getZeroPoint().x, cell->getZeroPoint().y);
    startPulse();
}

void BubbleBallSelector::selectOnMinesweeperCell(rt::Sprite* cellView) {
    if (!cellView) return;
    // Add the ring to the parent of all cells. If the ring were a child of the cell, the neighbouring cells would cover it.
    cellView->parent()->add(sharedPointer());
    setPosition(cellView->x(), cellView->y());
    startPulse();
}

void BubbleBallSelector::startPulse() {
    if (parent()) parent()->setIndexOf(*this, parent()->childCount() - 1); // moves the ring in front of the pieces
    setVisible(true);
    selectionIcon_->setAlpha(1);
    stopPulse();
    rt::clock().tween(selectionIcon_.get(), pulseSeconds).scaleTo(pulseScale * restingScale).repeatForever().alternateDirection();
}

void BubbleBallSelector::stopPulse() {
    rt::clock().removeTweens(selectionIcon_.get());
    selectionIcon_->setScale(restingScale); // the next pulse must start at this scale
}

void BubbleBallSelector::unselect() {
    stopPulse();
    setVisible(false);
}

void BubbleBallSelector::destroy() {
    stopPulse();
    dispose();
}

} // namespace hollyfen
