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
// Timed levels after this level have no bonus round (MegaHarvest). When the targets of such a timed level are met, the player can
// keep playing until the time is up.
constexpr int lastTimedLevelWithMegaHarvest = 10;
constexpr int pointsPerMove = 5;

int endCodeOfLoss(const std::string& type) {
    if (type == Game::ON_TIME) return BubbleMain::END_GAME_LOSE_TIME;
    return type == Game::ON_INGRID ? BubbleMain::END_GAME_INGRID : BubbleMain::END_GAME_LOSE_MOVE;
}

} // namespace

bool BubbleMain::isOutOfMovesOrTime() const {
    return (gameState->type == Game::ON_TIME ? gameState->timeLeft() : gameState->movesLeft()) <= 0;
}

// Called after each turn. Ends the level, continues with the bonus round, or lets the player make the next move. `code`: the
// reason why the level is lost; END_GAME_WIN (the default value): no reason is known, so this function checks who has won.
void BubbleMain::checkEndGame(int code) {
    if (!field_) return;
    rt::timers().cancel(endGameCheckTimer_);
    if (field_->hasPendingWork()) { // for example, collected pieces are still flying to their counters, so check again later
        field_->lockField();
        endGameCheckTimer_ =
            rt::timers().afterMilliseconds(endGameCheckDelayMilliseconds, field_.get(), [this, code] { checkEndGame(code); });
        return;
    }
    if (field_->isGameFinished()) return;
    const bool isKnownToBeLost = code != END_GAME_WIN;
    if (isKnownToBeLost) return endGame(code);
    // Despite their names, these two functions also call endGame() or start the bonus round. In this case, they return true.
    if (conditionForWinner() || conditionForLoser()) return;
    if (!MegaHarvest::isActive()) field_->assurePossibleMoves(); // unlocks the field, which stays locked during the bonus round
}

// If the targets are met, ends the level, or turns the remaining moves into points in the bonus round (MegaHarvest). Returns
// false if the player can make the next move.
bool BubbleMain::conditionForWinner() {
    const bool isBoss = gameState->type == Game::ON_BOSS, isTimed = gameState->type == Game::ON_TIME;
    if (isBoss) Display::dispEvent(GuiEvent::UPDATE_MOVES);
    if (!levelTargets().checkTargets()) return false;
    const bool hasUsedTooManyMoves = gameState->movesLeft() < 0;
    if (isBoss && hasUsedTooManyMoves) return false;
    EndGameDialogManager::saveWin(); // save the win again after each turn, because the score may be higher now

    const bool isFirstLevel = gameState->level == 1 && !isTimed; // the first level has no bonus round
    if (isOutOfMovesOrTime() || isFirstLevel) {
        endGame(END_GAME_WIN);
        return true;
    }
    const bool continuesUntilTimeIsUp = isTimed && gameState->level > lastTimedLevelWithMegaHarvest;
    const bool hasBonusRound = MegaHarvest::getInstance().isAllowed() && !continuesUntilTimeIsUp;
    if (hasBonusRound) MegaHarvest::getInstance().startOrContinue();
    return hasBonusRound;
}

// Ends the level if the player has lost. Returns false if the level goes on.
bool BubbleMain::conditionForLoser() {
    if (isOutOfMovesOrTime() && !levelTargets().checkTargets()) {
        // The next dialog offers extra moves, unless the end code says that no swap is possible.
        const bool canUseExtraMoves = field_->checkForPossibleMoves();
        endGame(canUseExtraMoves ? endCodeOfLoss(gameState->type) : END_GAME_NO_POSSIBLES);
        return true;
    }
    if (field_->hasExpiredCherryBomb()) {
        endGame(END_GAME_CHERRY_BOOM);
        return true;
    }
    return false;
}

// For a won level, this function is called up to three times:
// 1. All special pieces explode. Then checkEndGame() calls this function again.
// 2. The banner "level completed" appears. Then this function is called with Celebration::Skip.
// 3. The dialogs with the results open.
// On a boss level, the banner itself opens these dialogs. For a lost level, they open at once.
void BubbleMain::endGame(int code, Celebration celebration) {
    if (!field_) return;
    Log::i("endGame:", code);
    const bool celebrates = celebration == Celebration::Play;
    if (celebrates && field_->isGameFinished()) return; // the level has already ended
    // Even without moves, the player can use the potion of a full cauldron. If the potion can still win the level, do not end the
    // level yet.
    if (code != END_GAME_WIN && field_->openForLastPotion()) return;
    // If the targets are met, the player wins in spite of a cherry bomb whose countdown has reached 0.
    if (code == END_GAME_CHERRY_BOOM && levelTargets().checkTargets()) code = END_GAME_WIN;
    if (celebrates && code == END_GAME_WIN && field_->explodeBombsOnField()) return; // step 1
    // If the targets are met, the player also wins although no swap is possible any more. This line comes after step 1, because
    // the special pieces do not explode in this case.
    if (code == END_GAME_NO_POSSIBLES && levelTargets().checkTargets()) code = END_GAME_WIN;

    BubbleLog::write("event endGame {}", code);
    typeEndGame_ = code;
    field_->stopGame();
    stopCountdown();
    EndGameDialogManager::setEndGameData(gameState, code, field_->hasExpiredCherryBomb());
    if (code != END_GAME_WIN)
        endGameMobile();
    else if (gameState->type == Game::ON_BOSS)
        showLevelCompleteBoss();
    else if (celebrates)
        showLevelCompleteNormal(); // step 2
    else
        endGameMobile();
}

// Opens the dialogs that follow the level.
void BubbleMain::endGameMobile() {
    if (typeEndGame_ == END_GAME_UNKNOWN_CLEAR)
        typeEndGame_ = gameState->score < gameState->scoreTargets.at(0) ? END_GAME_CLEAR_NO_SCORE : END_GAME_WIN;
    EndGameDialogManager::setEndGameData(gameState, typeEndGame_, field_->hasExpiredCherryBomb());
    EndGameDialogManager::endGameDialogsMobile();
}

std::function<void()> BubbleMain::callUnlessDisposed(void (BubbleMain::*memberFunction)()) {
    return [level = rt::Weak<BubbleMain>(this), memberFunction] {
        if (level) std::invoke(memberFunction, *level.get());
    };
}

void BubbleMain::showLevelCompleteNormal() {
    SoundManager::playMusicOnce(MSound::MUSIC_WIN);
    LevelCompletedPopup& banner = LevelCompletedPopup::getInstance();
    banner.onHideComplete = callUnlessDisposed(&BubbleMain::onHideLevelComplete);
    banner.showNormal();
}

void BubbleMain::onHideLevelComplete() {
    if (GamePanel::instance) GamePanel::instance->destroySettingsUI();
    CookCollectsVegetables::getInstance().show(); // calls endGame() again
}

void BubbleMain::showLevelCompleteBoss() {
    SoundManager::playMusic(MSound::BOSS_WIN);
    LevelCompletedPopup& banner = LevelCompletedPopup::getInstance();
    banner.onHideComplete = callUnlessDisposed(&BubbleMain::endGameMobile);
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
