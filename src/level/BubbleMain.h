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

// The screen of one running level, from its start to its end. One exists at a time; the last one stays reachable after its
// tear-down, then without `gdata` and `field`: whoever may come late asks for them first. All else that belongs to the level
// is a part of its LevelState.
class BubbleMain : public rt::Sprite {
public:
    // What a level ends with. The server and the statistics know these numbers.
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

    static constexpr int FIELD_X = 185, FIELD_Y = 75; // the field's corner in this container
    static constexpr bool NEED_REWARD = true;

    // `start`: {level: record with `id`, amulets: record, timeout: frames}
    explicit BubbleMain(rt::Value start);
    ~BubbleMain() override;
    static BubbleMain* getInstance();
    static rt::Clock& levelClock(); // ends with the level; between levels the global clock
    void dispose() override;

    void init();                // once the screen stands: limits, mechanics, bonuses
    void showGameTypeMessage(); // opens the level for play

    rt::Dispatcher dispatcher;   // BubbleEvent::ADD_MOVES, ADD_TIME; AfterMoveMechanicEvent
    std::shared_ptr<Game> gdata; // its results are shown after the level has gone
    BubbleField* field() const { return field_.get(); }
    std::shared_ptr<BubbleBackground> fieldBackground;
    std::shared_ptr<FloatingWordsLayer> floatingWords;
    std::shared_ptr<BubbleFieldMask> bgFieldMask; // lies outside, behind the panel

    bool mushroomsInfected = false, gameWithMushrooms = false;
    bool canEscapeGame = false;           // the back key may ask to quit
    bool canShowHelperNow = true;         // the tutorial may speak; not while field and panel slide in under its holes
    static inline bool wait_start = true; // no pause has been resumed since the program started
    // The best friends on a level, found by its top list. A level that starts without its own list compares with nobody.
    static inline std::shared_ptr<FriendData> friendMaxScoreOnCurrentLevel, friendBeforeTheTopCurrentLevel;
    static inline int levelOfTopFriends = 0; // goes with them

    // -- BubbleMain_time.cpp: countdown, pause, extra moves and time
    void startCountdown();
    void stopCountdown();
    bool isCountingDown() const;
    void finishGameOnTime();
    bool paused() const { return paused_; }
    void pause(bool on);                     // opens the quit confirmation, whose end resumes
    void pauseTimeForHelper(bool on = true); // only the countdown
    void addExtraTime(int seconds);
    bool isAvailableForExtraTime() const;
    void checkJammed();
    void checkHelper();
    void redrawBubbleFieldMask();

    // -- BubbleMain_end.cpp: the decision after every turn
    void checkEndGame(int code = 0);
    void endGame(int code = END_GAME_LOSE_MOVE, bool first = true);
    void convertMoveToScore();
    void convertTimeToScore();
    void surrender();
    int endCode() const { return typeEndGame_; } // -1 while the level goes on

    std::string getDump() const;

protected:
    void created() override;

private:
    void createLayers();
    void destructor();
    void applyAmulets();
    void initLimits();
    void awaitTutorial();
    void stopAwaitingTutorial();
    void useAmuletOfDestruction();
    void hideLoadingPanel();
    void onDoMove();
    void onFinDoStep();
    void onNoMoves() { endGame(END_GAME_NO_MOVES); }
    void onIngredientFallComplete(BubbleEvent& event);
    void onSwampDestroyed();
    void onTargetsMet();
    void onTutorialComplete();
    void onFirstStepAfterTutorial();

    // _time
    void tick();
    void onAddMoves(rt::Event& event);
    void onAddTime(rt::Event& event);
    void resumeCountdown();
    void playOn(int cherryBombs, bool reopen); // after moves or time were added

    // _end
    bool isSpent() const; // no move, or on timed levels no second, is left
    bool conditionForWinner();
    bool conditionForLoser();
    void endGameMobile();
    void showLevelCompleteNormal();
    void showLevelCompleteBoss();
    void onHideLevelComplete();
    std::function<void()> ifStillHere(void (BubbleMain::*call)()); // for a window that may outlive the level

    rt::Value start_;
    std::shared_ptr<BubbleField> field_;
    std::shared_ptr<rt::DelayedCall> timerCountdown_; // of a timed level; runs while it is on the global clock
    std::shared_ptr<rt::Clock> clock_;
    int typeEndGame_ = -1;
    rt::TimerId pendingCheck_ = 0;
    bool paused_ = false;
    bool awaitsTutorial_ = false;
};

} // namespace hollyfen
