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
    int overlay;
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

// Returns the code of a cherry bomb made from a random vegetable that is a target of the level; 0: no vegetable is a target.
int randomCherryBomb() {
    std::vector<int> bombs = BallType::getCherryBombs();
    std::erase_if(bombs, [](int bomb) {
        const int vegetable = BallPrimeType::fromPrime(bomb).type; // for example TOMATO for CHERRYBOMB_TOMATO
        return !levelTargets().checkPrimitiveTypeRequiredForQuest(vegetable);
    });
    return bombs.empty() ? 0 : bombs[std::size_t(rt::gameplayRandom().integerBelow(int(bombs.size())))];
}

} // namespace

bool BossHitManager::isBossMode() { return levelTargets().isBossMode(); }
void BossHitManager::hitOnBoss(bool hit) { bossHitManager().wasBossHit_ = hit; }
void BossHitManager::doBossActions() { bossHitManager().takeTurn(); }

void BossHitManager::reset() {
    BossHitManager& self = bossHitManager();
    self.missesInARow_ = self.movesInRound_ = 0;
    self.wasBossHit_ = false;
    for (const auto& shot : std::exchange(self.shots_, {})) shot->stopAndRelease();
}

// Lets the boss shoot at the field after a move of the player. Then the pieces fall.
void BossHitManager::takeTurn() {
    rt::timers().cancel(retryTimer_);
    const BubbleMain* const level = BubbleMain::getInstance();
    if (!level || !level->field()) return reset();
    // Pieces that are still flying to the boss count as hits in this turn. Wait until they have arrived.
    if (field().hasPendingWork()) {
        retryTimer_ = rt::timers().afterMilliseconds(retryDelay, this, [this] { takeTurn(); });
        return;
    }
    const bool hasLevelStopped = level->isPaused() || field().isGameFinished();
    if (hasLevelStopped) return reset();
    const bool isBossDefeated = levelTargets().checkTargets(); // true if all targets of the level are met
    if (!isBossDefeated) queueShots();
    doNextAction(); // launches the queued shots one after another, and then lets the pieces fall
}

// After a move that did not hit the boss, he removes a piece. He also throws obstacles: one after three misses in a row, and one
// at the end of each round of five moves. The third miss in a row begins a new round.
void BossHitManager::queueShots() {
    const bool wasHit = wasBossHit_;
    wasBossHit_ = false;

    missesInARow_ = wasHit ? 0 : missesInARow_ + 1;
    const bool isThirdMiss = missesInARow_ == COUNT_MISSES_FOR_ACTION;
    if (isThirdMiss) missesInARow_ = movesInRound_ = 0; // this move is the first of a new round

    ++movesInRound_;
    const bool isLastOfRound = movesInRound_ == COUNT_SHOOTS_FOR_ACTION;
    if (isLastOfRound) movesInRound_ = 0;

    candidates_ = field().getBossTargetCandidateCells(); // all shots choose their targets from these cells
    const auto throwObstacle = [this] { doRandomAction(); };
    if (isThirdMiss) throwObstacle();
    if (!wasHit) animateShootToCell(takeRandomCandidate(), Kind::Removal);
    if (isLastOfRound) throwObstacle();
}

// Removes the cell from the candidates, so that the boss does not hit the same cell twice in one turn.
BubbleCell* BossHitManager::takeRandomCandidate() {
    if (candidates_.empty()) return nullptr;
    const auto chosen = candidates_.begin() + rt::gameplayRandom().integerBelow(int(candidates_.size()));
    BubbleCell* const cell = *chosen;
    candidates_.erase(chosen);
    return cell;
}

// Queues a shot that puts a random obstacle into a random cell.
void BossHitManager::doRandomAction() {
    BubbleCell* const cell = takeRandomCandidate();
    // `bossActions` is sorted by level, so the actions that are allowed in this level come first.
    const auto allowedCount =
        std::ranges::count_if(bossActions, [](const BossAction& action) { return action.firstLevel <= field().gameData.level; });
    if (!cell || allowedCount == 0) return;
    const int chosen = rt::gameplayRandom().integerBelow(int(allowedCount));
    Log::i("Boss shoot", chosen + 1);
    const BossAction& action = bossActions[chosen];
    if (cell->isGlass() && !action.canBeOnGlass) return doRandomAction(); // tries another cell and another obstacle
    const int code = action.kind == Kind::CherryBomb ? randomCherryBomb() : action.overlay;
    if (code != 0) animateShootToCell(cell, action.kind, code);
}

// Queues a shot. doNextAction() launches the queued shots one after another.
void BossHitManager::animateShootToCell(BubbleCell* cell, Kind kind, int code) {
    if (!cell) return;
    BubbleLog::write("boss {} {}", kind == Kind::Removal ? "removes" : "lays " + std::to_string(code), cell->pos().toString());
    shots_.push_back(makeLevelPart<BossShot>(field(), *cell, kind, code));
    shots_.back()->on(BossShot::COMPLETE, this, &BossHitManager::doNextAction);
}

void BossHitManager::doNextAction() {
    if (shots_.empty())
        field().fullDown(); // the boss's turn is over, and pieces can fall into the cells that he has emptied
    else if (currentBossPanel())
        currentBossPanel()->shoot(); // calls startShootAnimate() when the boss has swung his arm
    else
        startShootAnimate(); // without a boss panel, the shot starts immediately
}

void BossHitManager::startShootAnimate() {
    auto& shots = bossHitManager().shots_;
    if (shots.empty()) return;
    const auto shot = std::move(shots.front());
    shots.pop_front();
    shot->launch(currentBossPanel() ? currentBossPanel()->getShotStartPoint() : field().toGlobal({}));
}

} // namespace hollyfen
