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

constexpr double dimmedPieceAlpha = 0.4;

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

void exchangeBalls(BubblePosition from, BubblePosition to) {
    BubbleAnimator::addActionsPack({makeMoveAction(from, to), makeMoveAction(to, from)});
}

// `from`: the cell of the touched piece. `to`: the cell to which the piece is swiped; the same as `from` if it is only pressed.
bool isTouchForbiddenByTutorial(BubblePosition from, BubblePosition to) {
    const bool areAllTouchesForbidden = HelperHF::noNoGodPleasesNoNoooooClick;
    if (areAllTouchesForbidden) return true;
    const bool isTutorialVisible = HelperHF::onScreen;
    return isTutorialVisible && !(HelperHF::canMoveTo(from.x, from.y) && HelperHF::canMoveTo(to.x, to.y));
}

} // namespace

// The field waits for the player if they can press a piece, or if they carry a jug and must pour its potion. But when the time
// has run out, the player can no longer pour the potion, because the level is ending and the remaining special pieces may already
// be exploding.
bool BubbleField::waitsForPlayer() const {
    const bool timeIsOut = gameData.type == Game::ON_TIME && gameData.timeLeft() <= 0;
    return acceptsInput() || (isCauldronJugActive && !isGameFinished() && !timeIsOut);
}

// Called when the player presses a piece, and again if they swipe it. Selects the piece, or swaps it with a neighbour. A cauldron
// gives the player its potion instead.
// `dirX` and `dirY`: the direction of the swipe, for example (1, 0) to the right; (0, 0) if the piece was only pressed.
void BubbleField::click(BaseBall& ball, bool swiped, int dirX, int dirY) {
    // If the player has chosen a cell for a booster, they must first confirm or cancel the booster.
    if (GamePanel::instance && GamePanel::instance->boosterTargetWasChosen()) return;

    // On a timed level, any touch starts the countdown, even if it has no other effect.
    BubbleMain& level = *BubbleMain::getInstance();
    const bool isTutorialVisible = HelperHF::onScreen;
    if (!isTutorialVisible) level.startCountdown();

    // Ignore the touch if the player must wait, for example while pieces are falling, or if the tutorial forbids it.
    const BubblePosition from = *ball.pos(), to{from.x + dirX, from.y + dirY};
    const bool isFieldLocked = level.isPaused() || !acceptsInput();
    if (isFieldLocked || isTouchForbiddenByTutorial(from, to)) return;

    // A cauldron gives the player its potion, if the potion is ready.
    if (ball.isCauldron()) return takePotionFrom(static_cast<StorageBallPart&>(ball));

    // All other pieces can only be swapped. This is impossible when no moves are left and the player can only pour a potion.
    const bool canOnlyPourPotion = phase_ == Phase::OnlyPotionAllowed;
    if (canOnlyPourPotion || !canBeSwapped(ball)) return;

    // Swap two pieces, or select the pressed piece.
    if (swiped)
        swipe(ball, to);
    else if (selectedBall && areNeighbours(*selectedBall->pos(), from))
        swapSelectedBallWith(ball);
    else if (selectedBall.get() != &ball)
        select(ball);
}

bool BubbleField::canBeSwapped(const BaseBall& ball) const {
    return ball.isMovable() && !getCellByPosition(*ball.pos()).isAntiMove();
}

// If the cauldron's potion is ready, lets the player carry and pour it.
void BubbleField::takePotionFrom(const StorageBallPart& cauldronPart) {
    if (isManualToolActive()) return; // the player is already using a booster or another potion
    auto* const cauldron = dynamic_cast<CauldronBall*>(cauldronPart.storageBall.get());
    if (!cauldron || !cauldron->isReadyToUse() || !cauldron->hasCellToPourOn()) return;
    lockField();
    cauldron->beginUsePhase();
}

// Called when the player has swiped a piece. Swaps it with the piece in the cell `to`. If this is not possible, deselects the
// swiped piece.
void BubbleField::swipe(BaseBall& ball, BubblePosition to) {
    // Normally, the press before the swipe has already selected the piece. But the field may still have been locked then.
    if (selectedBall.get() != &ball) select(ball);

    // Swap the pieces. There is no other piece if the cell is empty or outside the field.
    BaseBall* const target = to.isValid() ? getCellByPosition(to).ball().get() : nullptr;
    if (target && canBeSwapped(*target))
        swapSelectedBallWith(*target);
    else
        resetSelect();
}

void BubbleField::swapSelectedBallWith(BaseBall& target) {
    BubbleBallSelector::instance().unselect();
    swappedBalls_ = {target.sharedPointer<BaseBall>(), selectedBall};
    if (!isManualToolActive()) trySwap(target); // while the player uses a booster or a potion, touches do not swap pieces
}

void BubbleField::select(BaseBall& ball) {
    swappedBalls_.clear();
    selectedBall = ball.sharedPointer<BaseBall>();
    BubbleBallSelector::instance().select(ball);
}

// Called when the player wants to swap the selected piece with `target`. The swap counts as a move only if it makes a match.
// Otherwise, the two pieces return to their cells.
void BubbleField::trySwap(BaseBall& target) {
    const BubblePosition from = *selectedBall->pos(), to = *target.pos();
    if (BubbleMatch::canSwap(from, to, fieldCells_, swappedBalls_)) { // true if the swap makes a match
        // Hide the hint for a possible move.
        moveHint_->stopTimer();
        moveHint_->finishAnimation();

        // Make the move. The event DO_MOVE lets BubbleMain count the move before the pieces change places.
        BubbleLog::write("event do_move");
        dispatcher.dispatch(BubbleEvent(BubbleEvent::DO_MOVE));
        swap(from, to);
    } else {
        // Play one of four sounds. `sound` is a random number from 1 to 4. The numbers 1 and 4 are half as likely as 2 and 3.
        const int sound = int(1.5 + 3 * rt::visualRandom().fraction());
        SoundManager::playSound(MSound::FALSE_PASSAGE + std::to_string(sound));
        swapAndReturn(from, to);
    }
}

void BubbleField::swap(BubblePosition from, BubblePosition to) {
    enter(Phase::PiecesSwapped);
    exchangeBalls(from, to);
    setSwampExpansionAllowed(true); // if this turn removes any swamp, BubbleMain forbids the expansion again
    queueStep("searchForMatches", &BubbleField::searchForMatches);
    SoundManager::playSound(MSound::SWAP);
}

// Shows a swap that makes no match: the two pieces change places and then return.
void BubbleField::swapAndReturn(BubblePosition from, BubblePosition to) {
    enter(Phase::UndoingSwap);
    exchangeBalls(from, to);
    exchangeBalls(to, from);
    queueStep("resetSelect", &BubbleField::resetSelect);
    SoundManager::playSound(MSound::SWAP);
}

// Deselects the selected piece and lets the player make a move.
void BubbleField::resetSelect() {
    swappedBalls_.clear();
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
    if (acceptsInput()) enter(Phase::Locked); // otherwise, a turn is running, which must keep its phase
    moveHint_->stopTimer();
}

void BubbleField::unlockField() {
    for (const auto& row : fieldCells_)
        for (const BubbleCell* cell : row)
            if (cell->ball()) cell->ball()->affectedBySuperPower = false; // all effects of the turn have ended
    if (!isGameFinished()) moveHint_->startTimer();
    EasementManager::onFieldUnlocked(gameData); // if few moves are left, the pieces that the player needs may fall more often
    letPlayerMove();
}

// Each cauldron brews a limited number of potions. Returns the cauldrons whose last potion is ready. When the player pours this
// potion, the cauldron is collected and counts towards the level's targets.
std::vector<CauldronBall*> BubbleField::cauldronsWithOnePotionLeft() const {
    std::vector<CauldronBall*> found;
    for (const BubbleCell* const cell : getCellsWithBallsOfType(BallType::CAULDRON)) {
        auto& cauldron = static_cast<CauldronBall&>(*cell->ball());
        if (cauldron.isReadyToUse() && cauldron.charges() == 0 && cauldron.hasCellToPourOn()) found.push_back(&cauldron);
    }
    return found;
}

bool BubbleField::canWinWithFinalPotion() const {
    const bool isWanted = levelTargets().missingCount(LevelTargets::getQuestBallKey(BallType::CAULDRON)) > 0;
    return isWanted && gameData.type != Game::ON_TIME && !hasExpiredCherryBomb() && !cauldronsWithOnePotionLeft().empty();
}

// Called with `true` when no moves are left, but the player can still win by pouring a last potion from a cauldron. Shows which
// cauldrons they can press: these cauldrons shake, and all other kinds of pieces are dimmed. `false` ends both effects.
void BubbleField::setFinalPotionsHighlighted(bool highlighted) {
    // Dim the other pieces, or show them normally again.
    for (const auto& cell : cells_) {
        const BallPtr& ball = cell->ball();
        if (ball && !ball->isCauldron()) ball->setAlpha(highlighted ? dimmedPieceAlpha : 1);
    }

    // Let the cauldrons shake, or stop them.
    for (CauldronBall* const cauldron : cauldronsWithOnePotionLeft()) {
        if (highlighted)
            cauldron->showHint();
        else
            cauldron->hideHint();
    }

    // The player cannot use boosters while they must pour the potion. So the buttons of the boosters become grey, or get their
    // colours back.
    if (GamePanel::instance) GamePanel::instance->updateBoosters();
}

// Called when a turn has ended, and when the selected piece was deselected. Lets the player make a move.
void BubbleField::letPlayerMove() {
    enter(Phase::Open);
    if (!weCanMove()) return; // the level has ended

    // Falling pieces can make further matches, and the player gets more praise for each of them. Count them from the start again.
    BubbleMatch::restartCascade();

    // Show a hint for a possible move if somebody has requested this during the turn, for example the tutorial.
    moveHint_->showIfDue();

    // On a timed level, two things can have happened while the turn was still running. If the player has left the game, pause the
    // level now. If the time has run out, end the level now.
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
