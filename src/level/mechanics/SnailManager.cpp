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

// Starts the animation in which the snail crawls to the neighbouring cell `to`. Each direction has its own animation. `onArrival`
// is called at the end.
void letSnailCrawl(SnailBall& snail, const BubbleCell& from, BubbleCell& to, const SnailBall::ArrivalCallback& onArrival) {
    if (to.x < from.x)
        snail.moveLeft(onArrival, to);
    else if (to.x > from.x)
        snail.moveRight(onArrival, to);
    else if (to.y < from.y)
        snail.moveUp(onArrival, to);
    else
        snail.moveDown(onArrival, to);
}

} // namespace

SnailManager::SnailManager(const std::vector<LevelData::Snail>& snails) {
    for (const auto& [at, hitPoints] : snails)
        if (const auto snail = std::dynamic_pointer_cast<SnailBall>(field().getCellByPosition(at).ball())) snail->init(hitPoints);
}

// Called after each move of the player. Each snail eats a random vegetable beside it and crawls into the vegetable's cell.
// `complete` continues the turn when all snails have arrived.
void SnailManager::act(std::function<void()> complete) {
    actCallback_ = std::move(complete);
    std::set<const BubbleCell*> targetsOfOtherSnails;
    for (BubbleCell* cell : field().getCellsWithBallsOfType(BallType::SNAIL)) {
        if (cell->isFrozen()) continue; // a snail under leaves, snow or a swamp cannot crawl

        // Find the vegetables that the snail can eat. Two snails must not crawl into the same cell.
        BubbleField::Cells food = field().getAdjacentCells({cell});
        std::erase_if(food, [&](const BubbleCell* neighbour) {
            return !holdsFood(*neighbour) || targetsOfOtherSnails.contains(neighbour);
        });
        if (food.empty()) continue;

        // Choose one of them, and let the snail crawl there.
        BubbleCell& target = *food[std::size_t(rt::gameplayRandom().integerBelow(int(food.size())))];
        targetsOfOtherSnails.insert(&target);
        crawl(*cell, target);
    }

    // If no snail is crawling, continue the turn now. Otherwise, the last snail that arrives continues it.
    finishWhenAllHaveArrived();
}

// Lets the snail in the cell `from` eat the vegetable in the cell `to` and crawl there. It leaves goo behind.
void SnailManager::crawl(BubbleCell& from, BubbleCell& to) {
    BubbleLog::write("snail {} > {}", from.pos().toString(), to.pos().toString());
    ++crawlingSnailCount_; // onArrival() decreases this number

    // Let the vegetable shrink and disappear.
    to.ball()->playEliminate();
    to.ball()->addEffectPreciousCollect(); // shows a flash

    // Let the snail crawl. When it has arrived, onArrival() puts it into its new cell.
    const auto snail = std::static_pointer_cast<SnailBall>(from.ball());
    letSnailCrawl(*snail, from, to, [self = rt::Weak(this)](SnailBall& arrived, BubbleCell& cell) {
        if (self) self->onArrival(arrived, cell);
    });

    // Put goo into the old cell. First take the snail out of this cell. Otherwise, addBall() would dispose the snail.
    from.setBall(nullptr);
    const BallPtr goo = field().addBall(from.x, from.y, BallType::GOO);
    field().setIndexOf(*goo, field().indexOf(*snail)); // the goo is drawn behind the snail
    static_cast<GooBall&>(*goo).playCreation();
}

// After each move of the player, a snail eats a vegetable and crawls into its cell. Called when the snail has arrived there.
// Until now, the cell still contains the eaten vegetable.
void SnailManager::onArrival(SnailBall& snail, BubbleCell& cell) {
    const bool wasRemovedOnItsWay = snail.isDisposed();
    if (wasRemovedOnItsWay) {
        cell.setBall(nullptr); // the vegetable was eaten and the snail is gone, so the cell is now empty
    } else {
        // Replace the vegetable by the snail, first on the screen and then in the cell.
        const BallPtr piece = snail.sharedPointer<BaseBall>();
        PivotPoint::reset(snail); // crawling has changed the pivot; from now on, the position is the upper left corner again
        field().placeBallAtCell(piece, cell.x, cell.y);
        cell.setBall(piece);
    }

    // When the last snail has arrived, the turn continues.
    --crawlingSnailCount_;
    finishWhenAllHaveArrived();
}

void SnailManager::finishWhenAllHaveArrived() {
    if (crawlingSnailCount_ == 0) std::exchange(actCallback_, nullptr)();
}

} // namespace hollyfen
