#include "app/Main.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleLog.h"
#include "level/BubbleMain.h"
#include "level/LevelTargets.h"
#include "level/balls/BaseBall.h"
#include "level/balls/storages/CauldronBall.h"
#include "level/field/BubbleAnimator.h"
#include "level/field/BubbleBallSelector.h"
#include "level/field/BubbleField.h"
#include "level/field/BubbleMatch.h"
#include "level/hud/GamePanel.h"
#include "level/mechanics/relief/EasementManager.h"
#include "runtime/data/Random.h"
#include "tutorial/HelperHF.h"

#include <cstdlib>

// Handles touches and the selection, swaps pieces, and locks and unlocks the field.
namespace hollyfen {

namespace {

constexpr double untouchableAlpha = 0.4;

bool areNeighbours(BubblePosition a, BubblePosition b) {
    const int columns = std::abs(a.x - b.x), rows = std::abs(a.y - b.y);
    return columns + rows == 1;
}

BubbleActionPtr makeMoveAction(BubblePosition from, BubblePosition to) {
    auto action = std::make_shared<BubbleActionMoveVO>();
    action->from = from;
    action->to = to;
    return action;
}

} // namespace

// The field waits for the player if they can press a piece, or if they carry a jug and must pour its potion. But when the time
// has run out, the player can no longer pour the potion, because the level is ending and the remaining special pieces may already
// be exploding.
bool BubbleField::waitsForPlayer() const {
    const bool timeIsOut = gameData.type == Game::ON_TIME && gameData.timeLeft() <= 0;
    return acceptsInput() || (isCauldronJugActive && !isGameFinished() && !timeIsOut);
}

void BubbleField::click(BaseBall& ball, bool swiped, int dirX, int dirY) {
    const auto isHeld = [this](const BaseBall& piece) {
        return getCellByPosition(*piece.pos()).isAntiMove() || !piece.isMovable();
    };
    BubbleMain& level = *BubbleMain::getInstance();

    if (GamePanel::instance && GamePanel::instance->boosterTargetWasChosen()) return;
    // On a timed level, any touch of a piece starts the countdown, but not during the tutorial.
    if (!HelperHF::onScreen) level.startCountdown();
    if (level.isPaused() || !acceptsInput()) return;
    if (HelperHF::onScreen) {
        const int column = int(ball.pos()->x), row = int(ball.pos()->y);
        if ((swiped && !HelperHF::canMoveTo(column + dirX, row + dirY)) || !HelperHF::canMoveTo(column, row)) return;
    }
    if (HelperHF::noNoGodPleasesNoNoooooClick) return;
    if (ball.isCauldron() && !isManualToolActive()) {
        auto* cauldron = dynamic_cast<CauldronBall*>(static_cast<StorageBallPart&>(ball).storageBall.get());
        if (!cauldron || !cauldron->isReadyToUse() || !cauldron->hasCellToPourOn()) return;
        lockField();
        return cauldron->beginUsePhase();
    }
    if (!weCanMove() || isHeld(ball)) return;

    BaseBall* target = &ball;
    if (swiped) {
        // If the field was still locked when the player pressed the piece, the piece has not been selected yet.
        if (selectedBall.get() != &ball) select(ball);
        const BubblePosition to{ball.pos()->x + dirX, ball.pos()->y + dirY};
        target = to.isValid() ? getCellByPosition(to).ball().get() : nullptr;
        if (!target || isHeld(*target)) return resetSelect();
    }
    if (target == selectedBall.get()) return;
    if (!selectedBall || !areNeighbours(*selectedBall->pos(), *target->pos())) return select(*target);
    BubbleBallSelector::instance().unselect();
    triggerBalls_ = {target->sharedPointer<BaseBall>(), selectedBall};
    if (!isManualToolActive()) trySwap(*target);
}

void BubbleField::select(BaseBall& ball) {
    triggerBalls_.clear();
    selectedBall = ball.sharedPointer<BaseBall>();
    BubbleBallSelector::instance().select(ball);
}

void BubbleField::trySwap(BaseBall& target) {
    const BubblePosition from = *selectedBall->pos(), to = *target.pos();
    if (BubbleMatch::canSwap(from, to, fieldCells_, triggerBalls_)) {
        moveHint_->stopTimer();
        moveHint_->finishAnimation();
        BubbleLog::write("event do_move");
        dispatcher.dispatch(BubbleEvent(BubbleEvent::DO_MOVE)); // BubbleMain counts the move before the pieces change places
        swap(from, to);
    } else {
        const int voice =
            int(1.5 + 3 * rt::visualRandom().fraction()); // 1 to 4; the sounds 1 and 4 are half as likely as 2 and 3
        SoundManager::playSound(MSound::FALSE_PASSAGE + std::to_string(voice));
        swap(from, to, false);
    }
}

void BubbleField::swap(BubblePosition from, BubblePosition to, bool valid) {
    enter(valid ? Phase::Move : Phase::UndoingSwap);
    BubbleAnimator::addActionsPack({makeMoveAction(from, to), makeMoveAction(to, from)});
    if (valid) {
        setSwampExpansionAllowed(true);
        queueStep("searchForMatches", &BubbleField::searchForMatches);
    } else {
        BubbleAnimator::addActionsPack({makeMoveAction(to, from), makeMoveAction(from, to)});
        queueStep("resetSelect", &BubbleField::resetSelect);
    }
    SoundManager::playSound(MSound::SWAP);
}

void BubbleField::resetSelect() {
    triggerBalls_.clear();
    resetSelectBeforeUseBooster();
    letPlayerMove();
}

void BubbleField::resetSelectBeforeUseBooster() {
    if (!selectedBall) return;
    BubbleBallSelector::instance().unselect();
    selectedBall = nullptr;
}

void BubbleField::bindBallToCell(int column, int row, BallPtr ball) { cellAt(column, row).setBall(std::move(ball)); }

void BubbleField::lockField() {
    if (acceptsInput()) enter(Phase::Locked);
    moveHint_->stopTimer();
}

void BubbleField::unlockField() {
    for (const auto& row : fieldCells_)
        for (const BubbleCell* cell : row)
            if (cell->ball()) cell->ball()->affectedBySuperPower = false;
    if (!isGameFinished()) moveHint_->startTimer();
    EasementManager::onFieldUnlocked(gameData);
    letPlayerMove();
}

// Each cauldron brews a limited number of potions. Returns the cauldrons whose last potion is ready. When the player pours this
// potion, the cauldron is collected and counts towards the level's targets.
std::vector<CauldronBall*> BubbleField::cauldronsWithLastPotion() const {
    std::vector<CauldronBall*> found;
    for (const BubbleCell* const cell : getCellsWithBallsOfType(BallType::CAULDRON)) {
        auto& cauldron = static_cast<CauldronBall&>(*cell->ball());
        if (cauldron.isReadyToUse() && cauldron.charges() == 0 && cauldron.hasCellToPourOn()) found.push_back(&cauldron);
    }
    return found;
}

bool BubbleField::openForLastPotion() {
    const bool isWanted = levelTargets().missingCount(LevelTargets::getQuestBallKey(BallType::CAULDRON)) > 0;
    if (!isWanted || gameData.type == Game::ON_TIME || hasExpiredCherryBomb() || cauldronsWithLastPotion().empty()) return false;
    enter(Phase::LastPotion);
    return true;
}

// Each cauldron brews a limited number of potions. If `on` is true, dims all pieces except cauldrons, and calls showHint() for
// the cauldrons whose last potion is ready. If `on` is false, ends both effects.
void BubbleField::highlightLastPotions(bool on) {
    for (const auto& cell : cells_)
        if (const BallPtr& ball = cell->ball(); ball && !ball->isCauldron()) ball->setAlpha(on ? untouchableAlpha : 1);
    for (CauldronBall* const cauldron : cauldronsWithLastPotion()) on ? cauldron->showHint() : cauldron->hideHint();
    if (GamePanel::instance) GamePanel::instance->updateBoosters();
}

// Lets the player make a move, and shows a hint if BubbleSuggest::showSoon() has requested it.
void BubbleField::letPlayerMove() {
    enter(Phase::Open);
    if (!weCanMove()) return;
    BubbleMatch::cascadeStep() = 1;
    moveHint_->showIfDue();
    if (gameData.type != Game::ON_TIME) return;
    BubbleMain& level = *BubbleMain::getInstance();
    if (Main::DEACTIVATED) level.setPaused(true);
    if (gameData.timeLeft() <= 0) level.finishGameOnTime();
}

void BubbleField::forceSuggest(const std::vector<std::pair<int, int>>& rowsAndColumns) {
    if (!rowsAndColumns.empty()) {
        Cells cells;
        for (const auto& [row, column] : rowsAndColumns) cells.push_back(&cellAt(column, row));
        moveHint_->setHintCells(std::move(cells));
    }
    moveHint_->showSoon();
}

} // namespace hollyfen
