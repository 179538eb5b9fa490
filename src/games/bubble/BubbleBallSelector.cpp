/*
 * Shows one shared ring over a chosen piece or cell and makes it pulse until told to stop. The
 * select calls differ in how they place the ring and then meet in start(), which raises it, shows
 * it and begins the tween; unselect() ends the tween and hides the ring. The ring is made on first
 * use and kept until setInstance() replaces or clears it.
 */
#include "games/bubble/BubbleBallSelector.h"

#include "Root3dAsset.h"
#include "anim/Clock.h"
#include "games/bubble/BubbleCell.h"
#include "games/bubble/Textures.h"
#include "games/bubble/balls/BallImage.h"
#include "games/bubble/balls/BaseBall.h"

namespace hollyfen {

namespace {

constexpr double restingScale = 1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN;
constexpr double pulse = 1.2, pulseSeconds = 1;

std::shared_ptr<BubbleBallSelector>& present() {
    static std::shared_ptr<BubbleBallSelector> ring;
    return ring;
}

} // namespace

BubbleBallSelector& BubbleBallSelector::instance() {
    if (!present()) present() = rt::make<BubbleBallSelector>();
    return *present();
}

void BubbleBallSelector::setInstance(std::shared_ptr<BubbleBallSelector> ring) {
    // The slot is changed before the old ring is destroyed, so instance() cannot hand out a ring
    // that is being torn down. Setting the ring already held leaves it alive.
    if (const auto old = std::exchange(present(), std::move(ring)); old && old != present()) old->destroy();
}

void BubbleBallSelector::created() {
    _selectionIcon = add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "cellSelection")));
    const rt::Point centre = _selectionIcon->localBounds().centre();
    // With the pivot in the middle the pulse grows evenly to all sides.
    _selectionIcon->setPivot(centre.x, centre.y);
    _selectionIcon->setPosition(BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0);
    _selectionIcon->setScale(restingScale);
    setTouchable(false);
    setVisible(false);
}

void BubbleBallSelector::select(BaseBall& piece) {
    setPosition(piece.x(), piece.y());
    start();
}

void BubbleBallSelector::selectOnCell(const BubbleCell* cell) {
    if (!cell) return;
    setPosition(cell->getZeroPoint().x, cell->getZeroPoint().y);
    start();
}

void BubbleBallSelector::selectOnMinesweeperCell(rt::Sprite* cellView) {
    if (!cellView) return;
    cellView->add(shared());
    start();
}

void BubbleBallSelector::start() {
    if (parent()) parent()->setIndexOf(*this, parent()->childCount() - 1);
    setVisible(true);
    _selectionIcon->setAlpha(1);
    stopPulse();
    rt::clock().tween(_selectionIcon.get(), pulseSeconds).scale(pulse * restingScale).repeat(0).reverse();
}

void BubbleBallSelector::stopPulse() {
    rt::clock().removeTweens(_selectionIcon.get());
    _selectionIcon->setScale(restingScale); // the next pulse begins there too, also when the ring goes straight to another piece
}

void BubbleBallSelector::unselect() {
    stopPulse();
    setVisible(false);
}

// The tween lives on the shared clock, not in the ring, so it is removed before the ring is
// disposed.
void BubbleBallSelector::destroy() {
    stopPulse();
    dispose();
}

} // namespace hollyfen
