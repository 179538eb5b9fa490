#include "level/mechanics/SpawnBugManager.h"

#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleLog.h"
#include "level/balls/creatures/BugBall.h"
#include "level/field/BubbleField.h"

namespace hollyfen {

namespace {
constexpr int requiredBugs = 0; // not needed to calculate how many bugs are due
}

SpawnBugManager::SpawnBugManager(const LevelData::PieceSupply& quota)
    : bugQuota_(BallType::BUG_PEPPER, requiredBugs, quota.periodInMoves, quota.minCount) {}

// Called after each move.
void SpawnBugManager::updateTurn(int movesUsed) {
    const bool hasBugTakenMoves = movesUsed > turn_ + 1; // these moves count as used, although the player has not made them
    turn_ = hasBugTakenMoves ? turn_ + 1 : movesUsed;
}

// Called after each move of the player. Puts new bugs on vegetables if the level needs more bugs. `spawnCells`: the cells in
// which new bugs can appear. `bugCells`: the cells that already contain bugs. Returns true if a new bug has appeared.
bool SpawnBugManager::spawnBug(const std::vector<BubbleCell*>& spawnCells, const std::vector<BubbleCell*>& bugCells) {
    // Find out how many bugs are missing. A new bug is due every few moves, and also if there are too few bugs on the field.
    const int bugsOnField = int(bugCells.size());
    const int bugsToCreate = bugQuota_.countToCreate(bugsOnField, turn_);

    int createdBugs = 0;
    for (const BubbleCell* cell : spawnCells) {
        if (createdBugs >= bugsToCreate) break;
        if (!BubbleCell::isVulnerableToBugSpawn(*cell)) continue; // for example, the cell is empty or covered with snow

        // Replace the vegetable by the same vegetable with a bug on it.
        BubbleLog::write("bug {}", cell->pos().toString());
        SoundManager::addPostSound(MSound::BUG_SPAWN);
        const BallPtr bug = BubbleField::getInstance()->replaceBall(cell->x, cell->y, cell->ball()->type, BaseBall::BUG_BALL);
        static_cast<BugBall&>(*bug).createVisualEffectSpawn();

        // Count the new bug, so that the next bug is not due too early.
        ++createdBugs;
        bugQuota_.countNewPiece(turn_);
    }
    return createdBugs > 0;
}

} // namespace hollyfen
