#include "level/mechanics/SpawnBugManager.h"

#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleLog.h"
#include "level/balls/creatures/BugBall.h"
#include "level/field/BubbleField.h"

#include <algorithm>

namespace hollyfen {

SpawnBugManager::SpawnBugManager(const LevelData::Supply& quota)
    : bugQuota_(BallType::BUG_PEPPER, 0, quota.periodInMoves, quota.minCount) {}

// Counts one more turn, but never more turns than `movesUsed`, which drops when the player buys moves. The moves that an
// attacking bug takes from the player do not count as turns.
void SpawnBugManager::updateTurn(int movesUsed) { turn_ = std::min(movesUsed, turn_ + 1); }

bool SpawnBugManager::spawnBug(const std::vector<BubbleCell*>& spawnCells, const std::vector<BubbleCell*>& bugCells) {
    const int due = bugQuota_.dueCount(int(bugCells.size()), turn_);
    int made = 0;
    for (const BubbleCell* cell : spawnCells) {
        if (made >= due) break;
        if (!BubbleCell::isVulnerableToBugSpawn(*cell)) continue;
        BubbleLog::write("bug {}", cell->pos().toString());
        SoundManager::addPostSound(MSound::BUG_SPAWN);
        const BallPtr bug = BubbleField::getInstance()->replaceBall(cell->x, cell->y, cell->ball()->type, BaseBall::BUG_BALL);
        static_cast<BugBall&>(*bug).createVisualEffectSpawn();
        ++made;
        bugQuota_.countNewPiece(turn_);
    }
    return made > 0;
}

} // namespace hollyfen
