#include "app/Display.h"
#include "base/GuiEvent.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleLog.h"
#include "level/BubbleMain.h"
#include "level/EndGameDialogManager.h"
#include "level/LevelTargets.h"
#include "level/dialogs/LevelCompletedPopup.h"
#include "level/field/BubbleField.h"
#include "level/hud/CookCollectsVegetables.h"
#include "level/hud/GamePanel.h"
#include "level/mechanics/MegaHarvest.h"
#include "quests/QuestManager.h"

// Decides after every turn whether the level is won, is lost or continues.
namespace hollyfen {

namespace {

constexpr int endGameCheckDelayMilliseconds = 200;
constexpr int lastTimedLevelWithMegaHarvest = 10;
constexpr int pointsPerMove = 5;

// Returns true if the level ends with the bonus round (MegaHarvest), which turns the remaining moves or seconds into points. In
// later timed levels, the player keeps playing until the time is up instead.
bool hasBonusRound(const Game& game) {
    const bool isLateTimedLevel = game.type == Game::ON_TIME && game.level > lastTimedLevelWithMegaHarvest;
    return MegaHarvest::getInstance().isAllowed() && !isLateTimedLevel;
}

int lossReason(const std::string& type) {
    if (type == Game::ON_TIME) return BubbleMain::END_GAME_LOSE_TIME;
    return type == Game::ON_INGRID ? BubbleMain::END_GAME_INGRID : BubbleMain::END_GAME_LOSE_MOVE;
}

} // namespace

// Returns true if the player has run out of moves or time before the targets were met.
bool BubbleMain::conditionForLoser() { return isOutOfMovesOrTime() && !levelTargets().checkTargets(); }

bool BubbleMain::isOutOfMovesOrTime() const {
    return (gameState->type == Game::ON_TIME ? gameState->timeLeft() : gameState->movesLeft()) <= 0;
}

// Returns true if the targets are met. In a boss level, the player must not have used more moves than allowed.
bool BubbleMain::conditionForWinner() {
    const bool hasUsedTooManyMoves = gameState->type == Game::ON_BOSS && gameState->movesLeft() < 0;
    return levelTargets().checkTargets() && !hasUsedTooManyMoves;
}

// Called after each turn. Ends the level, continues with the bonus round, or lets the player make the next move.
// `code`: END_GAME_NO_POSSIBLES if no swap is possible, even after a shuffle; otherwise 0.
void BubbleMain::checkEndGame(int code) {
    if (!field_) return; // the level has already been closed

    // Collected pieces may still be flying to their counters. Then check again 0.2 seconds later, and do not let the player move
    // until then. Only one such check can be planned at a time.
    rt::timers().cancel(endGameCheckTimer_);
    if (field_->hasPendingWork()) {
        field_->lockField();
        endGameCheckTimer_ =
            rt::timers().afterMilliseconds(endGameCheckDelayMilliseconds, field_.get(), [this, code] { checkEndGame(code); });
        return;
    }

    if (field_->isGameFinished()) return; // the level has already ended

    // If no swap is possible, end the level. Otherwise, the targets and the remaining moves or time decide whether it ends.
    if (code == END_GAME_NO_POSSIBLES)
        endGame(END_GAME_NO_POSSIBLES);
    else
        endLevelOrContinue();
}

// Called after each turn. Decides whether the level is won, is lost or continues.
void BubbleMain::endLevelOrContinue() {
    if (gameState->type == Game::ON_BOSS) Display::dispEvent(GuiEvent::UPDATE_MOVES); // updates the numbers beside the field

    if (conditionForWinner()) {
        finishWonLevel(); // usually ends the level or starts the bonus round
    } else if (conditionForLoser()) {
        // A dialog can offer extra moves to the player. They are only useful if a swap is possible. Otherwise, the code
        // END_GAME_NO_POSSIBLES tells the dialog not to offer them.
        const bool canUseExtraMoves = field_->checkForPossibleMoves();
        endGame(canUseExtraMoves ? lossReason(gameState->type) : END_GAME_NO_POSSIBLES);
    } else {
        startNextTurn();
    }
}

// Called after each turn if the player has collected everything that the level asks for. The level is won, but it does not always
// end immediately.
void BubbleMain::finishWonLevel() {
    // Save the win. Do this again after each turn, because the score may be higher now.
    EndGameDialogManager::saveWin();

    const bool isFirstLevel = gameState->level == 1 && gameState->type != Game::ON_TIME; // it ends immediately
    if (isOutOfMovesOrTime() || isFirstLevel)
        endGame(END_GAME_WIN);
    else if (hasBonusRound(*gameState))
        MegaHarvest::getInstance().startOrContinue(); // the bonus round turns the remaining moves or seconds into points
    else
        startNextTurn(); // without a bonus round, the player keeps playing until the time is up
}

// Lets the player make the next move, unless the time of a cherry bomb is up.
void BubbleMain::startNextTurn() {
    if (field_->hasExpiredCherryBomb()) return endGame(END_GAME_CHERRY_BOOM);
    const bool isBonusRound = MegaHarvest::isActive(); // the player cannot make moves in this round
    if (!isBonusRound) letPlayerMove();
}

// Called when the level is won or lost. `code` is the reason, for example END_GAME_LOSE_MOVE if no moves are left.
void BubbleMain::endGame(int code, EndStep step) {
    if (!field_) return; // the level has already been closed
    Log::i("endGame:", code);

    // A win has two steps: first a celebration, and then the results.
    if (step == EndStep::ResultsOfWin) return showResultsOfWin();

    // End the level, but only once. This also starts the celebration of a win.
    const bool hasAlreadyEnded = field_->isGameFinished();
    if (!hasAlreadyEnded) handleWinOrLoss(code);
}

// Finds out whether the player has won or lost, and ends the level. But the level continues for a while if there are bombs that
// can still explode after a win, or if a last potion can still prevent a loss. `code`: see endGame().
void BubbleMain::handleWinOrLoss(int code) {
    // The level is won. If a cherry bomb's time is up, or if no swap is possible, the player still wins if they have already
    // collected everything.
    const bool canStillBeWon = code == END_GAME_CHERRY_BOOM || code == END_GAME_NO_POSSIBLES;
    const bool isWon = code == END_GAME_WIN || (canStillBeWon && levelTargets().checkTargets());
    if (isWon) return celebrateWin(code);

    // The player can still win with a last potion. So the level continues until they have poured it.
    if (field_->canWinWithFinalPotion()) return field_->letPlayerPourFinalPotion();

    // The level is lost.
    stopLevel(code);
    endGameMobile(); // opens the dialogs
}

// Called when a won level ends. Lets the remaining bombs and super vegetables explode. If there are none, shows a banner, and
// then the windows with the results. `code` tells why the level ends.
void BubbleMain::celebrateWin(int code) {
    // Let the bombs explode. When all pieces have come to rest again, checkEndGame() is called again.
    //
    // If the level ends because no swap is possible (END_GAME_NO_POSSIBLES), it ends immediately, without explosions.
    const bool mayExplode = code != END_GAME_NO_POSSIBLES;
    const bool hasStartedExplosions = mayExplode && field_->explodeBombsOnField(); // false if there are no bombs
    if (hasStartedExplosions) return;

    // End the level and show the banner.
    stopLevel(END_GAME_WIN);
    if (gameState->type == Game::ON_BOSS)
        showLevelCompleteBoss();
    else
        showLevelCompleteNormal();
}

// Ends a won level without explosions. Called after the banner of a normal level, or when the player leaves a won level.
void BubbleMain::showResultsOfWin() {
    stopLevel(END_GAME_WIN);
    if (gameState->type == Game::ON_BOSS)
        showLevelCompleteBoss(); // the player has not seen this banner yet; when it has closed, the dialogs open
    else
        endGameMobile(); // opens the dialogs with the results
}

void BubbleMain::stopLevel(int code) {
    BubbleLog::write("event endGame {}", code);
    typeEndGame_ = code;
    field_->stopGame();
    stopCountdown();
    EndGameDialogManager::setEndGameData(gameState, code, field_->hasExpiredCherryBomb());
}

// Opens the dialogs that follow the level.
void BubbleMain::endGameMobile() {
    if (typeEndGame_ == END_GAME_UNKNOWN_CLEAR)
        typeEndGame_ = gameState->score < gameState->scoreTargets.at(0) ? END_GAME_CLEAR_NO_SCORE : END_GAME_WIN;
    EndGameDialogManager::setEndGameData(gameState, typeEndGame_, field_->hasExpiredCherryBomb());
    EndGameDialogManager::endGameDialogsMobile();
}

std::function<void()> BubbleMain::callbackWhileAlive(void (BubbleMain::*memberFunction)()) {
    return [level = rt::Weak<BubbleMain>(this), memberFunction] {
        if (level) std::invoke(memberFunction, *level.get());
    };
}

void BubbleMain::showLevelCompleteNormal() {
    SoundManager::playMusicOnce(MSound::MUSIC_WIN);
    LevelCompletedPopup& banner = LevelCompletedPopup::getInstance();
    banner.onHideComplete = callbackWhileAlive(&BubbleMain::onHideLevelComplete);
    banner.showNormal();
}

void BubbleMain::onHideLevelComplete() {
    if (GamePanel::instance) GamePanel::instance->destroySettingsUI();
    CookCollectsVegetables::getInstance().show(); // immediately calls endGame() with EndStep::ResultsOfWin
}

void BubbleMain::showLevelCompleteBoss() {
    SoundManager::playMusic(MSound::BOSS_WIN);
    LevelCompletedPopup& banner = LevelCompletedPopup::getInstance();
    banner.onHideComplete = callbackWhileAlive(&BubbleMain::endGameMobile);
    banner.showBoss();
}

// The bonus round (MegaHarvest) calls this function for each remaining move.
void BubbleMain::convertMoveToScore() {
    levelTargets().addingScore(pointsPerMove);
    ++gameState->movesUsed;
    Display::dispEvent(GuiEvent::UPDATE_MOVES);
}

// In a timed level, the bonus round (MegaHarvest) calls this function for every five remaining seconds.
void BubbleMain::convertTimeToScore() {
    levelTargets().addingScore(pointsPerMove);
    gameState->setTimeLeft(std::max(0, gameState->timeLeft() - MegaHarvest::SECONDS_FOR_BOMB));
}

// Must be called before the level is removed from the screen.
void BubbleMain::reportSurrender() {
    if (!gameState) return;
    QuestManager::instance().sendQueueAfterWin(false); // false: discard the quest progress that only counts after a win
    EndGameDialogManager::setEndGameData(gameState, END_GAME_SURRENDER, field_->hasExpiredCherryBomb());
    EndGameDialogManager::reportLevelResult();
}

} // namespace hollyfen
