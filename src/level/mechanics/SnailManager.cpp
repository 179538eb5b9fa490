#include "level/mechanics/SnailManager.h"

#include "base/PivotPoint.h"
#include "level/BubbleLog.h"
#include "level/balls/creatures/GooBall.h"
#include "level/balls/creatures/SnailBall.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <set>

namespace hollyfen {

namespace {

BubbleField& field() { return *BubbleField::getInstance(); }

bool holdsFood(const BubbleCell& cell) {
    const BallPtr& piece = cell.ball();
    return piece && piece->isOfBaseType() && !piece->isBug() && !cell.isFrozen() && !cell.isSpiderWeb() && !cell.isReserved;
}

auto crawlFunctionBetween(const BubbleCell& from, const BubbleCell& to) {
    if (to.x != from.x) return to.x < from.x ? &SnailBall::moveLeft : &SnailBall::moveRight;
    return to.y < from.y ? &SnailBall::moveUp : &SnailBall::moveDown;
}

} // namespace

SnailManager::SnailManager(const std::vector<LevelData::Snail>& snails) {
    for (const auto& [at, hitPoints] : snails)
        if (const auto snail = std::dynamic_pointer_cast<SnailBall>(field().getCellByPosition(at).ball())) snail->init(hitPoints);
}

void SnailManager::act(std::function<void()> complete) {
    actCallback_ = std::move(complete);
    std::set<const BubbleCell*> taken;
    for (BubbleCell* cell : field().getCellsWithBallsOfType(BallType::SNAIL)) {
        if (cell->isFrozen()) continue;
        BubbleField::Cells food = field().getAdjacentCells({cell});
        std::erase_if(food, [&](const BubbleCell* neighbour) { return !holdsFood(*neighbour) || taken.contains(neighbour); });
        if (food.empty()) continue;
        BubbleCell& target = *food[std::size_t(rt::gameplayRandom().integerBelow(int(food.size())))];
        taken.insert(&target);
        crawl(*cell, target);
    }
    finishWhenAllHaveArrived();
}

void SnailManager::crawl(BubbleCell& from, BubbleCell& to) {
    BubbleLog::write("snail {} > {}", from.pos().toString(), to.pos().toString());
    ++crawlingSnailCount_;
    to.ball()->playEliminate();
    to.ball()->addEffectPreciousCollect();
    const auto snail = std::static_pointer_cast<SnailBall>(from.ball());
    const auto arrive = [self = rt::Weak(this)](SnailBall& arrived, BubbleCell& cell) {
        if (self) self->onArrival(arrived, cell);
    };
    std::invoke(crawlFunctionBetween(from, to), snail, arrive, to);
    from.setBall(nullptr);
    const BallPtr goo = field().addBall(from.x, from.y, BallType::GOO);
    field().setIndexOf(*goo, field().indexOf(*snail)); // the goo is drawn behind the snail
    static_cast<GooBall&>(*goo).playCreation();
}

void SnailManager::onArrival(SnailBall& snail, BubbleCell& cell) {
    const BallPtr piece = snail.isDisposed() ? nullptr : snail.sharedPointer<BaseBall>();
    if (piece) {
        PivotPoint::reset(snail);
        field().setBallToField(piece, cell.x, cell.y, false); // false: do not add the snail to the stage again
    }
    field().bindBallToCell(cell.x, cell.y, piece);
    --crawlingSnailCount_;
    finishWhenAllHaveArrived();
}

void SnailManager::finishWhenAllHaveArrived() {
    if (crawlingSnailCount_ == 0) std::exchange(actCallback_, nullptr)();
}

} // namespace hollyfen
