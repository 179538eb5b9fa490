#include "level/boosters/BoosterLocust.h"

#include "base/TimeoutUtil.h"
#include "level/boosters/SkelLocust.h"
#include "level/cells/BubbleCell.h"

namespace hollyfen {

namespace {
constexpr double headStart = 200, scale = 0.7;
constexpr int framesUntilItEats = 10;
} // namespace

rt::Point BoosterLocust::startOfRow(const BubbleCell& cell) {
    return screenPointOf(rt::Point{-BubbleCell::CELL_SIZE / 2.0, cell.getCenterPoint().y});
}

void BoosterLocust::applyToCell(BubbleCell* target) {
    ManualBooster::applyToCell(target);
    holdOrientation();
    const auto locust = boosterLayer().add(rt::make<SkelLocust>());
    const rt::Point start = startOfRow(*target);
    locust->setPosition(start.x + headStart, start.y);
    locust->setScale(locust->scaleX() * scale);
    playOnce(*locust, SkelObject::ACTION);
    TimeoutUtil::timeout(
        this, framesUntilItEats, [this] { finish(); }, TimeoutUtil::OnClear::Keep);
}

} // namespace hollyfen
