#include "level/mechanics/BossHitManager.h"

#include "base/GameConstants.h"
#include "base/log/Log.h"
#include "level/BubbleLog.h"
#include "level/BubbleMain.h"
#include "level/LevelTargets.h"
#include "level/field/BubbleField.h"
#include "level/hud/BossPanel.h"
#include "level/hud/CounterPanel.h"
#include "runtime/data/Random.h"

#include <algorithm>

namespace hollyfen {

namespace {

using Kind = BossShot::Kind;

constexpr int retryDelay = 200; // milliseconds

// An obstacle that the boss throws onto the field, from the level `firstLevel` on.
struct BossAction {
    int firstLevel;
    Kind kind;
    int obstacleCode;
    bool canBeOnGlass;
};
constexpr BossAction bossActions[] = {
    // sorted by firstLevel
    {GameConstants::LEVEL_TO_HIT_STONE_RED, Kind::RedFlower, CellType::FLOWER_RED_1, false},
    {GameConstants::LEVEL_TO_HIT_STONE_GREEN, Kind::StoneFlower, CellType::FLOWER_1, false},
    {GameConstants::LEVEL_TO_HIT_LEAVES, Kind::Leaves, CellType::LEAVES_1, true},
    {GameConstants::LEVEL_TO_HIT_SWAMP, Kind::Swamp, CellType::SWAMP, false},
    {GameConstants::LEVEL_TO_HIT_WEB, Kind::Web, CellType::SPIDER_WEB, true},
    {GameConstants::LEVEL_TO_HIT_CHERRYBOMB, Kind::CherryBomb, CellType::BLANK, true},
    {GameConstants::LEVEL_TO_HIT_CLOUD, Kind::Cloud, CellType::CLOUD_1, true},
};

BossHitManager& bossHitManager() { return levelPart<BossHitManager>(); }
BubbleField& field() { return *BubbleField::getInstance(); }
BossPanel* currentBossPanel() { return CounterPanel::instance ? CounterPanel::instance->bossPanel.get() : nullptr; }

// The boss can throw a cherry bomb, which is a vegetable with a countdown. Returns the code of a random cherry bomb. Its
// vegetable is a target of the level. Returns 0 if no vegetable is a target.
int randomCherryBomb() {
    // Remove the bombs whose vegetable is not a target of the level.
    std::vector<int> bombs = BallType::getCherryBombs();
    std::erase_if(bombs, [](int bomb) {
        const int vegetable = BallPrimeType::fromPrime(bomb).type; // for example TOMATO for CHERRYBOMB_TOMATO
        return !levelTargets().checkPrimitiveTypeRequiredForQuest(vegetable);
    });

    // Choose one of the remaining bombs.
    return bombs.empty() ? 0 : bombs[std::size_t(rt::gameplayRandom().integerBelow(int(bombs.size())))];
}

} // namespace

bool BossHitManager::isBossMode() { return levelTargets().isBossMode(); }
void BossHitManager::hitOnBoss(bool hit) { bossHitManager().wasBossHit_ = hit; }
void BossHitManager::doBossActions() { bossHitManager().takeTurn(); }

// Called if the level has stopped before the boss could act. Forgets the previous moves, and the shots that the boss has not
// thrown yet.
void BossHitManager::reset() {
    BossHitManager& self = bossHitManager();
    self.missesInARow_ = self.movesInRound_ = 0;
    self.wasBossHit_ = false;
    for (const auto& shot : std::exchange(self.shotsToThrow_, {})) shot->shutDown();
}

// Called after each move of the player in a boss level. Lets the boss shoot at the field. Then the pieces fall.
void BossHitManager::takeTurn() {
    rt::timers().cancel(retryTimer_);
    const BubbleMain* const level = BubbleMain::getInstance();
    if (!level || !level->field()) return reset(); // the player has left the level

    // Pieces that are still flying to the boss count as hits in this turn. So wait until they have arrived.
    if (field().hasPendingWork()) {
        retryTimer_ = rt::timers().afterMilliseconds(retryDelay, this, [this] { takeTurn(); });
        return;
    }

    // The boss does not act if the level is paused or has ended.
    const bool hasLevelStopped = level->isPaused() || field().isGameFinished();
    if (hasLevelStopped) return reset();

    // Decide what the boss throws. A defeated boss throws nothing.
    const bool isBossDefeated = levelTargets().checkTargets(); // true if all targets of the level are met
    if (!isBossDefeated) queueShots();

    // Launch the shots one after another, and then let the pieces fall.
    doNextAction();
}

// Decides what the boss throws after a move of the player. There are three rules:
// - If the move has not hit the boss, he removes a piece.
// - If this was the third miss in a row, he also throws an obstacle. A new round begins, and this move is its first move.
// - At the end of a round, which is its fifth move, he throws an obstacle. The next move begins a new round.
void BossHitManager::queueShots() {
    // Read whether this move has hit the boss, and reset the flag for the next move.
    const bool wasHit = wasBossHit_;
    wasBossHit_ = false;

    // Count the misses in a row. After the third miss, both counters begin again.
    missesInARow_ = wasHit ? 0 : missesInARow_ + 1;
    const bool isThirdMiss = missesInARow_ == COUNT_MISSES_FOR_ACTION;
    if (isThirdMiss) missesInARow_ = movesInRound_ = 0;

    // Count the moves of the round. After the fifth move, this counter begins again.
    ++movesInRound_;
    const bool isLastOfRound = movesInRound_ == COUNT_SHOOTS_FOR_ACTION;
    if (isLastOfRound) movesInRound_ = 0;

    // Queue the shots. The boss launches them later, in this order. All shots choose their targets from `targetCandidates_`.
    targetCandidates_ = field().getBossTargetCandidateCells();
    if (isThirdMiss) doRandomAction(); // throws an obstacle
    if (!wasHit) animateShootToCell(takeRandomTarget(), Kind::SporeCloud);
    if (isLastOfRound) doRandomAction();
}

// Removes the cell from the candidates, so that the boss does not hit the same cell twice in one turn.
BubbleCell* BossHitManager::takeRandomTarget() {
    if (targetCandidates_.empty()) return nullptr;
    const auto chosen = targetCandidates_.begin() + rt::gameplayRandom().integerBelow(int(targetCandidates_.size()));
    BubbleCell* const cell = *chosen;
    targetCandidates_.erase(chosen);
    return cell;
}

// Queues a shot of the boss that puts a random obstacle, such as a spider's web, into a random cell.
void BossHitManager::doRandomAction() {
    BubbleCell* const cell = takeRandomTarget(); // null: no cell is left

    // Higher levels have more kinds of obstacles. `bossActions` is sorted by level, so the obstacles that are allowed in this
    // level come first.
    const auto allowedCount =
        std::ranges::count_if(bossActions, [](const BossAction& action) { return action.firstLevel <= field().gameData.level; });
    if (!cell || allowedCount == 0) return;

    // Choose an obstacle. If it cannot lie on the glass in this cell, try another cell and another obstacle.
    const int chosen = rt::gameplayRandom().integerBelow(int(allowedCount));
    Log::i("Boss shoot", chosen + 1);
    const BossAction& action = bossActions[chosen];
    if (cell->isGlass() && !action.canBeOnGlass) return doRandomAction();

    // Queue the shot. The code is 0 if no cherry bomb fits this level. Then the boss throws nothing.
    const int code = action.kind == Kind::CherryBomb ? randomCherryBomb() : action.obstacleCode;
    if (code != 0) animateShootToCell(cell, action.kind, code);
}

// Queues a shot. doNextAction() launches the queued shots one after another.
void BossHitManager::animateShootToCell(BubbleCell* cell, Kind kind, int code) {
    if (!cell) return;
    BubbleLog::write("boss {} {}", kind == Kind::SporeCloud ? "removes" : "lays " + std::to_string(code), cell->pos().toString());
    shotsToThrow_.push_back(makeLevelPart<BossShot>(field(), *cell, kind, code));
    shotsToThrow_.back()->on(BossShot::COMPLETE, this, &BossHitManager::doNextAction);
}

void BossHitManager::doNextAction() {
    if (shotsToThrow_.empty())
        field().fullDown(); // the boss's turn is over, and pieces can fall into the cells that he has emptied
    else if (currentBossPanel())
        currentBossPanel()->shoot(); // calls startShootAnimate() when the boss has swung his arm
    else
        startShootAnimate(); // without a boss panel, the shot starts immediately
}

void BossHitManager::startShootAnimate() {
    auto& shots = bossHitManager().shotsToThrow_;
    if (shots.empty()) return;
    const auto shot = std::move(shots.front());
    shots.pop_front();
    shot->launch(currentBossPanel() ? currentBossPanel()->getShotStartPoint() : field().toGlobal({}));
}

} // namespace hollyfen
