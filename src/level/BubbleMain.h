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

// The screen of one running level. Only one BubbleMain exists at a time. After a level has ended, getInstance() still returns the
// BubbleMain of that level, but its `gdata` and field() are null: late callbacks must check them first. All other objects of the
// level are parts of its LevelState.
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

    // `start`: {level: record with `id`, amulets: record}. Other fields are ignored.
    explicit BubbleMain(rt::Value start);
    ~BubbleMain() override;
    static BubbleMain* getInstance();
    static rt::Clock& levelClock(); // stops when the level ends; between levels: the global clock
    void dispose() override;

    void init();                // sets up limits, mechanics and bonuses; call it after the level was added to the screen
    void showGameTypeMessage(); // starts play: countdown, touch input, tutorial

    rt::Dispatcher dispatcher;   // for BubbleEvent::ADD_MOVES and ADD_TIME, and for AfterMoveMechanicEvent
    std::shared_ptr<Game> gdata; // shared, because the results are shown after the level has ended
    BubbleField* field() const { return field_.get(); }
    std::shared_ptr<BubbleBackground> fieldBackground;
    std::shared_ptr<FloatingWordsLayer> floatingWords;
    std::shared_ptr<BubbleFieldMask> bgFieldMask; // not a child of this sprite: it lies behind the panel

    bool mushroomsInfected = false, gameWithMushrooms = false;
    bool canEscapeGame = false;   // true if the back key may open the quit dialog
    bool canShowHelperNow = true; // false while the field and the panel slide in: the tutorial would point at the wrong places
    // True until resumeCountdown() has restarted a countdown for the first time since program start.
    static inline bool wait_start = true;
    // The friends with the best and the second-best score on the level, from its top list. Null if the level was started without
    // a top list.
    static inline std::shared_ptr<FriendData> friendMaxScoreOnCurrentLevel, friendBeforeTheTopCurrentLevel;
    static inline int levelOfTopFriends = 0; // the level to which these two friends belong

    // -- BubbleMain_time.cpp: countdown, pause, extra moves and time
    void startCountdown();
    void stopCountdown();
    bool isCountingDown() const;
    void finishGameOnTime();
    bool paused() const { return paused_; }
    void pause(bool on);                     // true opens the quit dialog, which resumes the level when it closes
    void pauseTimeForHelper(bool on = true); // true stops only the countdown; false calls resumeCountdown()
    void addExtraTime(int seconds);
    bool isAvailableForExtraTime() const;
    void checkJammed();
    void checkHelper();
    void redrawBubbleFieldMask();

    // -- BubbleMain_end.cpp: decides after every turn whether the level has ended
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

    // _time
    void tick();
    void onAddMoves(rt::Event& event);
    void onAddTime(rt::Event& event);
    void resumeCountdown();
    void playOn(int cherryBombs, bool reopen); // continues the level after moves or time were added

    // _end
    bool isSpent() const; // true if no moves are left; on timed levels: if no time is left
    bool conditionForWinner();
    bool conditionForLoser();
    void endGameMobile();
    void showLevelCompleteNormal();
    void showLevelCompleteBoss();
    void onHideLevelComplete();
    // Returns a callback that does nothing once this object has been disposed.
    std::function<void()> ifStillHere(void (BubbleMain::*call)());

    rt::Value start_;
    std::shared_ptr<BubbleField> field_;
    std::shared_ptr<rt::DelayedCall> timerCountdown_; // null unless the level is timed; runs while the global clock contains it
    std::shared_ptr<rt::Clock> clock_;
    int typeEndGame_ = -1;
    rt::TimerId pendingCheck_ = 0;
    bool paused_ = false;
    bool awaitsTutorial_ = false;
};

} // namespace hollyfen
