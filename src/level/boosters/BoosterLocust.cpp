#include "level/boosters/BoosterLocust.h"

#include "base/TimeoutUtil.h"
#include "level/boosters/SkelLocust.h"
#include "level/cells/BubbleCell.h"

namespace hollyfen {

namespace {
constexpr double startOffset = 200, locustScale = 0.7;
constexpr int framesUntilEating = 10;
} // namespace

rt::Point BoosterLocust::startOfRow(const BubbleCell& cell) {
    return pointInBoosterLayer(rt::Point{-BubbleCell::CELL_SIZE / 2.0, cell.getCenterPoint().y});
}

// The player has used the booster "locust" on a cell. Shows a locust that jumps along the row of this cell. While it jumps, the
// field clears the row.
void BoosterLocust::applyToCell(BubbleCell* target) {
    ManualBooster::applyToCell(target); // remembers the cell; until finish() is called, the player cannot leave the level
    keepScreenFromRotating();           // otherwise, the row would move away from the locust

    // Create the locust near the start of the row.
    const auto locust = boosterLayer().add(rt::make<SkelLocust>());
    const rt::Point start = startOfRow(*target);
    locust->setPosition(start.x + startOffset, start.y);
    locust->setScale(locust->scaleX() * locustScale);

    playOnce(*locust, SkelObject::ACTION); // lets it jump, and then removes it

    // A third of a second later, finish() tells the field to clear the row. After that, the player can make the next move.
    TimeoutUtil::callAfterFrames(
        this, framesUntilEating, [this] { finish(); }, TimeoutUtil::Cancellable::No);
}

} // namespace hollyfen
