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
    keepScreenFromRotating(); // otherwise, the row would move away from the locust
    const auto locust = boosterLayer().add(rt::make<SkelLocust>());
    const rt::Point start = startOfRow(*target);
    locust->setPosition(start.x + startOffset, start.y);
    locust->setScale(locust->scaleX() * locustScale);
    playOnce(*locust, SkelObject::ACTION);
    // finish() lets the field clear the row while the locust is still leaping. OnClear::Keep: this call must never be dropped,
    // because the field is locked until then.
    TimeoutUtil::callAfterFrames(
        this, framesUntilEating, [this] { finish(); }, TimeoutUtil::OnClear::Keep);
}

} // namespace hollyfen
