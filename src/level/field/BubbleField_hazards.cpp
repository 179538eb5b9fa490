#include "app/Display.h"
#include "base/GuiEvent.h"
#include "base/log/Log.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/AfterMoveMechanicEvent.h"
#include "level/BubbleLog.h"
#include "level/BubbleMain.h"
#include "level/EndGameDialogManager.h"
#include "level/balls/creatures/BugBall.h"
#include "level/balls/creatures/CherryBombBall.h"
#include "level/field/BubbleField.h"
#include "level/mechanics/BugBallActionManager.h"
#include "level/mechanics/SpawnBugManager.h"
#include "runtime/data/Random.h"

#include <algorithm>

// Lets the swamp, the cherry bombs and the bugs act between two moves.
namespace hollyfen {

namespace {

constexpr int swampGrowthDelay = 200, bugSpawnDelay = 500; // milliseconds

// A cherry bomb or a bug, and the cell where it was found. The piece may leave this cell while other pieces act.
template <class Piece>
struct PieceAndCell {
    const BubbleCell* cell;
    std::shared_ptr<Piece> piece;
};

template <class Piece>
std::vector<PieceAndCell<Piece>> findPieces(const BubbleField& field, int subtype) { // column order
    std::vector<PieceAndCell<Piece>> found;
    for (const BubbleCell* cell : field.getCellsWithBallsOfType(BubbleField::ANY, subtype))
        if (auto piece = std::dynamic_pointer_cast<Piece>(cell->ball())) found.push_back({cell, std::move(piece)});
    return found;
}

std::vector<PieceAndCell<CherryBombBall>> cherryBombsOf(const BubbleField& field) {
    return findPieces<CherryBombBall>(field, BallSubtype::CHERRY_BOMB);
}

} // namespace

// -- Swamp

// Swamp is an obstacle. Called after each move of the player. Lets the swamp grow, unless the player has removed some swamp with
// this move.
void BubbleField::startSwampExpansion() {
    // Check whether the swamp can grow. If not, the next mechanic of the level acts at once.
    const bool isAllowed = swampExpansionAllowed_ && !isGameFinished();
    swampExpansionAllowed_ = false; // the player's next move allows it again
    if (!isAllowed) return sendAfterMoveEvent(AfterMoveMechanicEvent::SWAMP_COMPLETE);

    // Frogs create swamp. Let one new swamp appear beside a frog.
    const BubbleCell* const newSwamp = expandSwampFromSwampGenerator(); // null: no swamp has appeared

    // Then the older swamp also grows by one cell. Afterwards, the next mechanic of the level acts.
    const auto growOlderSwamp = [this, newSwamp] {
        expandSwampFromSwamp(newSwamp); // `newSwamp` itself does not grow yet
        sendAfterMoveEvent(AfterMoveMechanicEvent::SWAMP_COMPLETE);
    };

    // If a new swamp has appeared, wait a moment, so that the player sees one change after the other.
    if (newSwamp)
        rt::timers().afterMilliseconds(swampGrowthDelay, this, growOlderSwamp);
    else
        growOlderSwamp();
}

// Lets the swamp grow into a cell beside a frog (a "swamp generator"). Returns this cell; null: the swamp has not grown.
BubbleCell* BubbleField::expandSwampFromSwampGenerator() {
    return growSwampBeside(getEffectTargetCandidates([](const BubbleCell& cell) { return cell.isSwampGenerator(); }));
}

// Lets the swamp grow into a cell beside older swamp, but not beside `newSwamp`, which has appeared in this turn.
void BubbleField::expandSwampFromSwamp(const BubbleCell* newSwamp) {
    Cells olderSwamp = getCellsSnowFree(getEffectTargetCandidates([](const BubbleCell& cell) { return cell.isSwamp(); }));
    std::erase(olderSwamp, newSwamp);
    growSwampBeside(olderSwamp);
}

// Swamp is an obstacle that grows after the player's moves. Lets it grow into a random cell beside one of the cells `sources`.
// Returns the new swamp cell, or null if the swamp cannot grow.
BubbleCell* BubbleField::growSwampBeside(const Cells& sources) {
    // Find all neighbouring cells that can become swamp.
    Cells candidates = getAdjacentCells(sources);
    std::erase_if(candidates, [](const BubbleCell* cell) { return !BubbleCell::isVulnerableToSwamp(*cell); });
    if (candidates.empty()) return nullptr;

    // Choose one of them, and cover it with swamp.
    BubbleCell* const newSwamp = candidates[std::size_t(rt::gameplayRandom().integerBelow(int(candidates.size())))];
    layerBalls().add(newSwamp->ball()); // an animation may have moved the piece to a layer in front of the swamp
    newSwamp->changeCellType(CellType::SWAMP);
    SoundManager::playSound(MSound::SWAMP_EXPANSION);
    return newSwamp;
}

// -- Cherry bombs

// Sets the countdown of the level's first cherry bombs. The level can define a countdown for a certain cell.
void BubbleField::initCherryBombsOnField() {
    for (const auto& [cell, bomb] : cherryBombsOf(*this)) {
        const auto definition = std::ranges::find(gameData.cherryBombs, cell->pos(), &LevelData::CherryBomb::cell);
        const bool isDefined = definition != gameData.cherryBombs.end();
        bomb->setCountdownTime(isDefined ? definition->countdown : gameData.cherryBombTime);
    }
}

void BubbleField::updateCherryBombs() {
    for (const auto& [cell, bomb] : cherryBombsOf(*this)) {
        if (cell->isSnowCovered()) continue; // the snow has put out the bomb's fuse
        bomb->setCountdownTime(bomb->countdownTime() - 1);
    }
    sendAfterMoveEvent(AfterMoveMechanicEvent::SPAWN_BUG);
}

void BubbleField::addTimeToCherryBombs(int amount) {
    for (const auto& [cell, bomb] : cherryBombsOf(*this)) bomb->setCountdownTime(bomb->countdownTime() + amount);
}

bool BubbleField::hasExpiredCherryBomb() const {
    return std::ranges::any_of(cherryBombsOf(*this), [](const auto& hazard) { return hazard.piece->countdownTime() == 0; });
}

// Shows how the level has been lost: all cherry bombs whose countdown has reached 0 explode. Then the retry dialog opens.
void BubbleField::explodeExpiredCherryBombs() {
    auto expiredBombs = cherryBombsOf(*this);
    std::erase_if(expiredBombs, [](const auto& hazard) { return hazard.piece->countdownTime() > 0; });
    if (expiredBombs.empty()) return EndGameDialogManager::showRetryDialog();
    expiredBombs.back().piece->explodeCompleteCallback = &EndGameDialogManager::showRetryDialog;
    for (const auto& [cell, bomb] : expiredBombs) bomb->explode();
}

// -- Bugs

// Called after each move of the player. In some levels, new bugs appear every few moves. Creates them if it is time. Then the
// next mechanic of the level starts: the bugs move.
void BubbleField::spawnBug() {
    // Create new bugs if it is time, or if there are too few bugs on the field.
    SpawnBugManager* const spawner = gameData.getSpawnManager(); // null: no new bugs appear in this level
    bool hasNewBug = false;
    if (spawner && !spawnBugCells_.empty()) {
        const Cells cellsWithBugs = getCellsWithBallsOfType(ANY, BallSubtype::BUG_BALL);
        hasNewBug = spawner->spawnBug(spawnBugCells_, cellsWithBugs);
    }

    // If there is a new bug, wait a moment before the bugs move, so that the player can see it.
    const auto startNextMechanic = makeNextStepCallback(AfterMoveMechanicEvent::MOVE_BUG);
    if (hasNewBug)
        rt::timers().afterMilliseconds(bugSpawnDelay, this, startNextMechanic);
    else
        startNextMechanic();
}

// Called after each move of the player. Each bug climbs one cell. A bug that has already reached the top attacks: it takes all
// the player's remaining moves or time. Then the next mechanic of the level starts: the pizzas rotate.
void BubbleField::moveBug() {
    BugBallActionManager& bugActions = BugBallActionManager::instance(); // knows which bugs are climbing or attacking
    bugActions.cleanMemoryAboutMove();                                   // forgets the previous turn

    // Let the bugs climb or attack. Leaves, swamp, snow and webs hold a bug.
    const auto onAttackComplete = [field = rt::Weak<BubbleField>(this)] {
        if (field) field->bugAttack(); // takes the moves or the time
    };
    for (const auto& [cell, bug] : findPieces<BugBall>(*this, BallSubtype::BUG_BALL)) {
        const bool isHeld = cell->isFrozen() || cell->isSpiderWeb();
        if (!isHeld) bug->climbOrAttack(onAttackComplete);
        bug->levelUp(); // the bug is now one turn older
    }

    // Start the next mechanic when no bug is climbing or attacking any more.
    const auto startNextMechanic = makeNextStepCallback(AfterMoveMechanicEvent::PIZZA_ROTATE);
    const bool isAnyBugActing = bugActions.anyBugInProcessMove(); // true if a bug is climbing or attacking
    if (isAnyBugActing)
        bugActions.afterMoveCallback = startNextMechanic;
    else
        startNextMechanic();
}

// Called when an attacking bug has reached the counter of the remaining moves or time. The bug takes all of them. So the level is
// lost after this turn, unless its targets are met.
void BubbleField::bugAttack() {
    Log::i("bug Attack complete, eat moves");
    BubbleLog::write("event bugAttack");
    if (gameData.type == Game::ON_TIME) return gameData.setTimeLeft(0);
    gameData.movesUsed = gameData.maxMoves;
    Display::dispEvent(GuiEvent::UPDATE_MOVES, gameData.maxMoves);
}

} // namespace hollyfen
