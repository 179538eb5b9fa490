#pragma once

#include "level/Game.h"
#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "runtime/display/Sprite.h"

#include <functional>
#include <memory>

namespace hollyfen {

class BubbleBackground;
class BubbleEvent;
class BubbleField;
class BubbleFieldMask;
class FloatingWordsLayer;
struct FriendData;

// The screen of one level. For objects of the level that are not display objects, such as the SpiderManager, see LevelState.
class BubbleMain : public rt::Sprite {
public:
    // How a level ended. The server and the statistics use these numbers.
    static constexpr int END_GAME_WIN = 0;
    static constexpr int END_GAME_LOSE_MOVE = 1;
    static constexpr int END_GAME_LOSE_TIME = 2;
    static constexpr int END_GAME_SURRENDER = 4;
    static constexpr int END_GAME_NO_MOVES = 5;
    static constexpr int END_GAME_UNKNOWN_CLEAR = 7;
    static constexpr int END_GAME_INGRID = 8;
    static constexpr int END_GAME_CLEAR_NO_SCORE = 9;
    static constexpr int END_GAME_NO_POSSIBLES = 12;
    static constexpr int END_GAME_CHERRY_BOOM = 13;

    static constexpr int FIELD_X = 185, FIELD_Y = 75; // position of the field in this sprite
    static constexpr bool NEED_REWARD = true;

    // `start` is a record {level, amulets}. `level` describes the level and contains its number as `id`. `amulets` contains the
    // chosen amulets, with their ids as keys.
    explicit BubbleMain(rt::Value start);
    ~BubbleMain() override;
    // Returns the latest level; null: none has started yet. After a level has been closed, its `gameState` and field() are null.
    static BubbleMain* getInstance();
    // Returns the clock of the running level, which stops when the level ends. Returns the global clock if no level is running.
    static rt::Clock& levelClock();
    // Also called by the event REMOVED_FROM_STAGE. So this function can be called again while it removes the level from the
    // stage.
    void dispose() override;

    // Sets the number of moves or seconds and creates the level's mechanics. Must be called after this sprite has been added to
    // the stage.
    void init();
    // Lets the player touch the field, and shows the tutorial or the dialog StartLevelOnTime. Must be called after the field has
    // slid into the screen.
    void showGameTypeMessage();

    rt::EventDispatcher dispatcher;  // sends BubbleEvent::ADD_MOVES, BubbleEvent::ADD_TIME and AfterMoveMechanicEvent
    std::shared_ptr<Game> gameState; // shared with the dialogs that show the results after the level has been closed
    BubbleField* field() const { return field_.get(); }
    std::shared_ptr<BubbleBackground> fieldBackground;
    std::shared_ptr<FloatingWordsLayer> floatingWords;
    std::shared_ptr<BubbleFieldMask> bgFieldMask; // not a child of this sprite, because it must lie behind the panel

    bool mushroomsInfected = false, gameWithMushrooms = false;
    bool canEscapeGame = false; // true if the back key can open the quit dialog
    // False while the field and the panel slide in, because the tutorial would point at the wrong places.
    bool canShowHelperNow = true;
    // False after resumeCountdown() has restarted the countdown once. From then on, resumeCountdown() has no effect, even in
    // later levels.
    static inline bool wait_start = true;
    // The two friends with the highest scores on this level. Null until the scores have been loaded. A FriendData whose
    // `currentLevelScore` is 0 means "no friend".
    static inline std::shared_ptr<FriendData> friendMaxScoreOnCurrentLevel, friendBeforeTheTopCurrentLevel;
    static inline int levelOfFriendScores = 0; // number of the level for which the two friends were chosen

    // -- BubbleMain_time.cpp: countdown, pause, extra moves and time
    void startCountdown();
    void stopCountdown();
    bool isCountingDown() const;
    void finishGameOnTime();
    bool isPaused() const { return isPaused_; }
    void setPaused(bool on);                 // true: pauses the level and opens the quit dialog; false: continues the level
    void pauseTimeForHelper(bool on = true); // true: calls stopCountdown(); false: calls resumeCountdown()
    void addExtraTime(int seconds);
    bool isAvailableForExtraTime() const;
    void checkJammed();
    void checkHelper();
    void redrawBubbleFieldMask();

    // -- BubbleMain_end.cpp: the end of the level
    void checkEndGame(int code = 0);
    // `WinOrLoss`: endGame() finds out whether the level is won or lost. After a win, a celebration begins.
    // `ResultsOfWin`: the celebration is over, or the player skips it, so endGame() only shows the results.
    enum class EndStep { WinOrLoss, ResultsOfWin };
    void endGame(int code = END_GAME_LOSE_MOVE, EndStep step = EndStep::WinOrLoss);
    void convertMoveToScore();
    void convertTimeToScore();
    void reportSurrender();
    int outcome() const { return typeEndGame_; } // -1 while the level is running
    bool hasEnded() const { return typeEndGame_ >= 0; }

    std::string getDump() const;

protected:
    void onCreated() override;

private:
    void createLayers();
    void createLocationAndTiles();
    void listenToEvents();
    void closeLevel();
    void addMovesOrTimeFromAmulets();
    void initMoveOrTimeLimit();
    void prepareCountdown();
    void useAmuletOfDestructionAfterTutorial();
    void useAmuletIfNotUsedYet();
    void stopWaitingForTutorialEnd();
    void letPlayerBegin();
    void letPlayerMove(); // if no move is possible, shuffles the pieces first
    void useAmuletOfDestruction();
    void hideLoadingPanel();
    void onMoveMade();
    void onTurnStepsFinished();
    void onNoMoves() { endGame(END_GAME_NO_MOVES); }
    void onIngredientFallComplete(BubbleEvent& event);
    void onSwampDestroyed();
    void onTargetsMet();
    void onTutorialComplete();
    void onFirstStepAfterTutorial();

    // -- BubbleMain_time.cpp
    void tick();
    void onAddMoves(rt::Event& event);
    void onAddTime(rt::Event& event);
    void resumeCountdown();
    void showHelpFromFriend() { checkJammed(); }           // does nothing if no friend has sent extra moves or extra time
    void startTutorialOrShowTimeLimit() { checkHelper(); } // does nothing if the level has neither
    void continueLevel(int cherryBombTurns, bool couldNotMove);

    // -- BubbleMain_end.cpp
    bool isOutOfMovesOrTime() const; // true if the player has no moves left, or no time left on a timed level
    bool conditionForWinner();
    bool conditionForLoser();
    void handleWinOrLoss(int code);
    void endLevelOrContinue();
    void finishWonLevel();
    void startNextTurn();
    void celebrateWin(int code);
    void showResultsOfWin();
    void stopLevel(int code);
    void endGameMobile();
    void showLevelCompleteNormal();
    void showLevelCompleteBoss();
    void onHideLevelComplete();
    // Returns a callback that calls the given member function. The callback does nothing after this level has been disposed.
    std::function<void()> callbackWhileAlive(void (BubbleMain::*memberFunction)());

    rt::Value startData_;
    std::shared_ptr<BubbleField> field_;
    // The timer that calls tick(). Runs only while it is registered with the global clock. Null if the level is not timed.
    std::shared_ptr<rt::DelayedCall> timerCountdown_;
    std::shared_ptr<rt::Clock> levelClock_;
    int typeEndGame_ = -1;
    rt::TimerId endGameCheckTimer_ = 0;
    bool isPaused_ = false;
    bool amuletWaitsForTutorial_ = false; // true if the amulet of destruction will be used after the tutorial
};

} // namespace hollyfen
