#include "level/mechanics/SpiderManager.h"

#include "base/log/Log.h"
#include "level/BubbleLog.h"
#include "level/cells/BubbleCellBackground.h"
#include "level/cells/SpiderCell.h"
#include "level/field/BubbleField.h"

namespace hollyfen {

namespace {

constexpr int eighthTurn = 45, fullTurn = 360; // degrees

// Returns the display object of the spider in this cell; null: the cell contains no spider.
SpiderCell* spiderIn(const BubbleCell& cell) {
    const BubbleCellBackground* view = cell.cellView();
    return view ? dynamic_cast<SpiderCell*>(view->cellForeground.get()) : nullptr;
}

// Returns all cells in this direction that a web can cover, up to the edge of the field. Webs fly over obstacles.
BubbleField::Cells spiderWebTargets(const BubbleCell& place, int direction) {
    BubbleField::Cells line = BubbleField::getInstance()->getCellsInDirection(place.pos(), direction);
    std::erase_if(line, [](const BubbleCell* cell) { return !BubbleCell::isVulnerableToSpiderWeb(*cell); });
    return line;
}

} // namespace

// Called when a level with spiders starts. The field has already created the spiders. Passes each spider its settings from the
// level file.
SpiderManager::SpiderManager(const std::vector<LevelData::Spider>& spiders) {
    for (const LevelData::Spider& entry : spiders) {
        const BubbleCell& cell = BubbleField::getInstance()->getCellByPosition(entry.cell);
        SpiderCell* const spider = spiderIn(cell);
        if (!spider) continue;
        spider->rotationEnabled = entry.rotates;
        spider->actPeriod = entry.periodInMoves; // the spider throws webs every few moves
        spider->setDirection(entry.direction);
        spiderPlaces_.push_back(&cell);
    }
}

// Called when the spider in this cell has been removed.
void SpiderManager::killSpiderInPlace(const BubbleCell& cell) { std::erase(spiderPlaces_, &cell); }

// Called after each move of the player. Some spiders now throw webs onto the field. `complete` continues the turn when the last
// web has landed.
void SpiderManager::act(std::function<void()> complete) {
    actCallback_ = std::move(complete);
    ++turn_;

    // A spider with the period 3 throws webs every three moves. A spider with the period 0 never throws webs.
    for (const BubbleCell* place : spiderPlaces_) {
        SpiderCell* const spider = spiderIn(*place);
        const bool throwsNow = spider && spider->actPeriod != 0 && turn_ % spider->actPeriod == 0;
        if (throwsNow) letSpiderThrow(*place, *spider);
    }

    // If no spider is throwing webs, continue the turn now. Otherwise, the last spider that has finished continues it.
    finishWhenAllHaveThrown();
}

// Lets the spider throw webs at all cells in one direction. Some spiders turn before each throw. The others never turn. `place`:
// the spider's cell.
void SpiderManager::letSpiderThrow(const BubbleCell& place, SpiderCell& spider) {
    // A spider that can turn tries the next directions one after another: 45 degrees further, then 90, and so on. A spider that
    // cannot turn only tries a full turn, which is its current direction.
    const int smallestTurn = spider.rotationEnabled ? eighthTurn : fullTurn;
    for (int turn = smallestTurn; turn <= fullTurn; turn += eighthTurn) {
        // Skip this direction if it contains no cell that a web can cover.
        const int direction = (spider.direction() + turn) % fullTurn;
        BubbleField::Cells targets = spiderWebTargets(place, direction);
        if (targets.empty()) continue;

        // Throw the webs. When the last one has landed, onWebsThrown() removes the spider from `activeSpiders_`.
        BubbleLog::write("spider {} throws {} towards {}", place.pos().toString(), targets.size(), direction);
        activeSpiders_.push_back(&spider);
        spider.throwWebInDirection(direction, std::move(targets), [self = rt::Weak(this)](SpiderCell& thrower) {
            if (self) self->onWebsThrown(thrower);
        });
        return;
    }
}

void SpiderManager::onWebsThrown(SpiderCell& spider) {
    if (std::erase(activeSpiders_, &spider) == 0)
        return Log::e("Attemp to deactivate inactive spider :", spider.direction(), activeSpiders_.size());
    finishWhenAllHaveThrown();
}

void SpiderManager::finishWhenAllHaveThrown() {
    if (activeSpiders_.empty()) std::exchange(actCallback_, nullptr)();
}

} // namespace hollyfen
