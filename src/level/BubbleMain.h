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

// The screen of one running level. Only one BubbleMain exists at a time. After a level has been closed, getInstance() still
// returns its BubbleMain, but `gdata` and field() are null. Callbacks that may run late must therefore check these pointers.
// Objects of the level that are not display objects belong to its LevelState.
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

    static constexpr int FIELD_X = 185, FIELD_Y = 75; // the field's top left corner in this container
    static constexpr bool NEED_REWARD = true;

    // `start` is a record {level, amulets}. `level` is the level's record with its number as `id`. The keys of `amulets` are the
    // ids of the amulets that the player has chosen for this level.
    explicit BubbleMain(rt::Value start);
    ~BubbleMain() override;
    static BubbleMain* getInstance();
    // Returns the clock of the running level, which stops when the level ends. Returns the global clock if no level is running.
    static rt::Clock& levelClock();
    void dispose() override;

    // Sets the number of moves or seconds and creates the level's mechanics. Must be called after the level was added to the
    // stage.
    void init();
    void showGameTypeMessage(); // starts the countdown and the tutorial, and lets the player touch the field

    rt::Dispatcher dispatcher;   // for BubbleEvent::ADD_MOVES and ADD_TIME, and for AfterMoveMechanicEvent
    std::shared_ptr<Game> gdata; // shared, because the results are shown after the level has ended
    BubbleField* field() const { return field_.get(); }
    std::shared_ptr<BubbleBackground> fieldBackground;
    std::shared_ptr<FloatingWordsLayer> floatingWords;
    std::shared_ptr<BubbleFieldMask> bgFieldMask; // not a child of this sprite: it lies behind the panel

    bool mushroomsInfected = false, gameWithMushrooms = false;
    bool canEscapeGame = false; // true if the back key may open the quit dialog
    // False while the field and the panel slide in. The tutorial must not start then, because it would point at the wrong places.
    bool canShowHelperNow = true;
    // True until resumeCountdown() has restarted a countdown. That function does so only once in each run of the program.
    static inline bool wait_start = true;
    // The two friends with the highest scores on this level: the best friend and the second-best friend. Both are null if the
    // level was started without loading its top list.
    static inline std::shared_ptr<FriendData> friendMaxScoreOnCurrentLevel, friendBeforeTheTopCurrentLevel;
    static inline int levelOfTopFriends = 0; // the level on which the two friends above have the highest scores

    // -- BubbleMain_time.cpp: countdown, pause, extra moves and time
    void startCountdown();
    void stopCountdown();
    bool isCountingDown() const;
    void finishGameOnTime();
    bool paused() const { return paused_; }
    void pause(bool on); // true: pauses the level and opens the quit dialog; the level continues when this dialog closes
    void pauseTimeForHelper(bool on = true); // true: stops only the countdown; false: calls resumeCountdown()
    void addExtraTime(int seconds);
    bool isAvailableForExtraTime() const;
    void checkJammed();
    void checkHelper();
    void redrawBubbleFieldMask();

    // -- BubbleMain_end.cpp: the end of the level
    void checkEndGame(int code = 0);
    void endGame(int code = END_GAME_LOSE_MOVE, bool first = true);
    void convertMoveToScore();
    void convertTimeToScore();
    void surrender();
    int endCode() const { return typeEndGame_; } // -1 while the level is running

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

    // -- BubbleMain_time.cpp
    void tick();
    void onAddMoves(rt::Event& event);
    void onAddTime(rt::Event& event);
    void resumeCountdown();
    void playOn(int cherryBombs, bool reopen); // continues the level after the player has received extra moves or time

    // -- BubbleMain_end.cpp
    bool isSpent() const; // true if no moves are left; on timed levels: if no time is left
    bool conditionForWinner();
    bool conditionForLoser();
    void endGameMobile();
    void showLevelCompleteNormal();
    void showLevelCompleteBoss();
    void onHideLevelComplete();
    // Returns a callback that calls the given member function, or does nothing if this level no longer exists by then.
    std::function<void()> ifStillHere(void (BubbleMain::*call)());

    rt::Value start_;
    std::shared_ptr<BubbleField> field_;
    // Calls tick() every second, or every two seconds if the player has an amulet that slows the countdown. The countdown runs
    // while the global clock contains this object. Null if the level is not timed.
    std::shared_ptr<rt::DelayedCall> timerCountdown_;
    std::shared_ptr<rt::Clock> clock_;
    int typeEndGame_ = -1;
    rt::TimerId pendingCheck_ = 0;
    bool paused_ = false;
    bool awaitsTutorial_ = false;
};

} // namespace hollyfen
