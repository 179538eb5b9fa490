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

constexpr int secondSwampDelay = 200, bugSpawnDelay = 500; // milliseconds

// A cherry bomb or a bug, and the cell where it was found. The piece may leave this cell while other pieces act.
template <class Piece>
struct Hazard {
    const BubbleCell* cell;
    std::shared_ptr<Piece> piece;
};

template <class Piece>
std::vector<Hazard<Piece>> hazardsOf(const BubbleField& field, int subtype) { // column order
    std::vector<Hazard<Piece>> found;
    for (const BubbleCell* cell : field.getCellsWithBallsOfType(-1, subtype))
        if (auto piece = std::dynamic_pointer_cast<Piece>(cell->ball())) found.push_back({cell, std::move(piece)});
    return found;
}

std::vector<Hazard<CherryBombBall>> cherryBombsOf(const BubbleField& field) {
    return hazardsOf<CherryBombBall>(field, BallSubtype::CHERRY_BOMB);
}

} // namespace

// -- Swamp

// Lets the swamp grow after a move that has not removed any swamp: first beside a frog (a swamp generator), then beside older
// swamp.
void BubbleField::startSwampExpansion() {
    if (!std::exchange(swampExpansionAllowed_, false) || isGameFinished())
        return startNextAfterMoveStep(AfterMoveMechanicEvent::SWAMP_COMPLETE);
    if (const BubbleCell* grown = expandSwampFromSwampGenerator())
        rt::timers().afterMilliseconds(secondSwampDelay, this, [this, grown] { expandSwampFromSwamp(grown); });
    else
        expandSwampFromSwamp(nullptr);
}

BubbleCell* BubbleField::expandSwampFromSwampGenerator() {
    return growSwampBeside(getEffectTargetCandidates([](const BubbleCell& cell) { return cell.isSwampGenerator(); }));
}

void BubbleField::expandSwampFromSwamp(const BubbleCell* grown) {
    Cells sources = getCellsSnowFree(getEffectTargetCandidates([](const BubbleCell& cell) { return cell.isSwamp(); }));
    std::erase(sources, grown);
    growSwampBeside(sources);
    startNextAfterMoveStep(AfterMoveMechanicEvent::SWAMP_COMPLETE);
}

BubbleCell* BubbleField::growSwampBeside(const Cells& sources) {
    Cells candidates = getAdjacentCells(sources);
    std::erase_if(candidates, [](const BubbleCell* cell) { return !BubbleCell::isVulnerableToSwamp(*cell); });
    if (candidates.empty()) return nullptr;
    BubbleCell* grown = candidates[std::size_t(rt::gameplayRandom().integerBelow(int(candidates.size())))];
    // A worm that has just turned into a chrysalis may still be in the top layer, in front of the swamp. Move the piece back to
    // the field's own layer, so that the new swamp covers the piece.
    add(grown->ball());
    grown->changeCellType(CellType::SWAMP);
    SoundManager::playSound(MSound::SWAMP_EXPANSION);
    return grown;
}

// -- Cherry bombs

void BubbleField::initCherryBombsOnField() {
    for (const auto& [cell, bomb] : cherryBombsOf(*this)) {
        const auto own = std::ranges::find(gameData.cherryBombs, cell->pos(), &LevelData::CherryBomb::cell);
        bomb->setCountdownTime(own != gameData.cherryBombs.end() ? own->countdown : gameData.cherryBombTime);
    }
}

void BubbleField::updateCherryBombs() {
    for (const auto& [cell, bomb] : cherryBombsOf(*this)) {
        if (cell->isSnowCovered()) continue; // the snow has put out the bomb's fuse
        bomb->setCountdownTime(bomb->countdownTime() - 1);
    }
    startNextAfterMoveStep(AfterMoveMechanicEvent::SPAWN_BUG);
}

void BubbleField::addTimeToCherryBombs(int amount) {
    for (const auto& [cell, bomb] : cherryBombsOf(*this)) bomb->setCountdownTime(bomb->countdownTime() + amount);
}

bool BubbleField::hasExpiredCherryBomb() const {
    return std::ranges::any_of(cherryBombsOf(*this), [](const auto& hazard) { return hazard.piece->countdownTime() == 0; });
}

void BubbleField::explodeExpiredCherryBombs() {
    auto expired = cherryBombsOf(*this);
    std::erase_if(expired, [](const auto& hazard) { return hazard.piece->countdownTime() > 0; });
    if (expired.empty()) return EndGameDialogManager::showRetryDialog();
    expired.back().piece->explodeCompleteCallback = &EndGameDialogManager::showRetryDialog;
    for (const auto& [cell, bomb] : expired) bomb->explode();
}

// -- Bugs

void BubbleField::spawnBug() {
    SpawnBugManager* spawner = gameData.getSpawnManager();
    const bool any = spawner && !spawnBugCells_.empty() &&
                     spawner->spawnBug(spawnBugCells_, getCellsWithBallsOfType(-1, BallSubtype::BUG_BALL));
    const auto complete = makeNextStepCallback(AfterMoveMechanicEvent::MOVE_BUG);
    if (any)
        rt::timers().afterMilliseconds(bugSpawnDelay, this, complete);
    else
        complete();
}

void BubbleField::moveBug() {
    BugBallActionManager& bugs = BugBallActionManager::instance();
    bugs.cleanMemoryAboutMove();
    for (const auto& [cell, bug] : hazardsOf<BugBall>(*this, BallSubtype::BUG_BALL)) {
        if (!cell->isFrozen() && !cell->isSpiderWeb())
            bug->climbOrAttack(topCells_, [field = rt::Weak<BubbleField>(this)] {
                if (field) field->bugAttack();
            });
        bug->levelUp();
    }
    const auto complete = makeNextStepCallback(AfterMoveMechanicEvent::PIZZA_ROTATE);
    if (bugs.anyBugInProcessMove())
        bugs.afterMoveCallback = complete;
    else
        complete();
}

// The bug takes all remaining moves or all remaining time. The level is lost after this turn unless its targets are met.
void BubbleField::bugAttack() {
    Log::i("bug Attack complete, eat moves");
    BubbleLog::write("event bugAttack");
    if (gameData.type == Game::ON_TIME) return gameData.setTimeLeft(0);
    gameData.movesUsed = gameData.maxMoves;
    Display::dispEvent(GuiEvent::UPDATE_MOVES, gameData.maxMoves);
}

} // namespace hollyfen
