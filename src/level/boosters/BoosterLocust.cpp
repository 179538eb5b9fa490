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

void BoosterLocust::applyToCell(BubbleCell* target) {
    ManualBooster::applyToCell(target);
    lockOrientation();
    const auto locust = boosterLayer().add(rt::make<SkelLocust>());
    const rt::Point start = startOfRow(*target);
    locust->setPosition(start.x + startOffset, start.y);
    locust->setScale(locust->scaleX() * locustScale);
    playOnce(*locust, SkelObject::ACTION);
    // The field clears the row while the locust is still leaping.
    TimeoutUtil::callAfterFrames(
        this, framesUntilEating, [this] { finish(); }, TimeoutUtil::OnClear::Keep);
}

} // namespace hollyfen
