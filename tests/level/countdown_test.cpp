#include "app/Main.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/BubbleEvent.h"
#include "level/dialogs/StartLevelOnTime.h"
#include "level/hud/GamePanel.h"
#include "play/FieldBench.h"
#include "play/Pictures.h"
#include "runtime/SteppedApp.h"
#include "toolkit/windows/Dialog.h"

using namespace hollyfen;

// Tests the countdown of levels with a time limit. Also tests how the player continues a lost level by buying time or moves.
class LevelCountdown : public SteppedApp {
protected:
    ~LevelCountdown() override { UserBoosters::setList(rt::Value::list()); }

    static void own(std::initializer_list<int> items) {
        rt::Value list = rt::Value::list();
        for (const int id : items) list.push(rt::Value::record({{"booster_id", id}, {"count", 1}, {"days", 9000}}));
        UserBoosters::setList(list);
    }
    static rt::Value timed(int seconds) {
        return rt::Value::record(
            {{"type", "time"}, {"timeLimit", seconds}, {"questRequirements", rt::Value::record({{"4", 99}})}});
    }
    static void add(FieldBench& bench, const char* event, const rt::Value& what) {
        bench.main->dispatcher.dispatch(BubbleEvent(event, what));
    }
};

TEST_F(LevelCountdown, AmuletsAddExtraTimeAndMoves) {
    own({ShopListItems::AMULET_OF_TIME, ShopListItems::AMULET_OF_MOVEMENT, ShopListItems::AMULET_OF_SAINT_PUMPKIN,
         ShopListItems::VIP_SUBSCRIPTION_NEW});
    EXPECT_EQ(FieldBench(quietField, timed(60)).main->gdata->timeLimit, 79);
    EXPECT_EQ(FieldBench(quietField).main->gdata->maxMoves, 32);
}

TEST_F(LevelCountdown, CurrentTurnFinishesEvenIfTimeRunsOut) {
    for (const bool valid : {true, false}) { // true: the swap makes a match; false: the swap makes no match and is reverted
        FieldBench bench(threeTomatoes, timed(2));
        while (bench.main->gdata->timeLeft() > 1) bench.run(1 / 60.0);
        bench.run(0.9);
        if (valid)
            bench.swipe(2, 5, 0, 1);
        else
            bench.swipe(4, 0, 1, 0);
        bench.run(0.15);
        EXPECT_EQ(bench.main->gdata->timeLeft(), 0);
        EXPECT_FALSE(bench.hasEnded());
        bench.settle();
        bench.run(1);
        EXPECT_EQ(bench.main->endCode(), BubbleMain::END_GAME_LOSE_TIME);
    }
}

TEST_F(LevelCountdown, BoughtTimeContinuesALostLevel) {
    FieldBench bench(quietField, timed(3));
    bench.run(5);
    ASSERT_EQ(bench.main->endCode(), BubbleMain::END_GAME_LOSE_TIME);
    add(bench, BubbleEvent::ADD_TIME, 15);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 3);
    EXPECT_FALSE(GamePanel::stopGame());
    EXPECT_TRUE(bench.isOpen());
    bench.run(1.1);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 2) << "the countdown must run again";
}

TEST_F(LevelCountdown, NeverGoesBelowZero) {
    FieldBench bench(quietField, timed(30));
    bench.run(0.5);
    // Simulates the attack of an insect on the field (see BugBall), which takes all remaining time between two ticks of the
    // countdown.
    bench.main->gdata->setTimeLeft(0);
    bench.run(1);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 0);
    EXPECT_EQ(bench.main->endCode(), BubbleMain::END_GAME_LOSE_TIME);
}

TEST_F(LevelCountdown, TouchDoesNotRestartCountdownAfterALoss) {
    FieldBench bench(quietField, timed(30));
    bench.main->endGame(BubbleMain::END_GAME_CHERRY_BOOM);
    bench.press(4, 4);
    bench.run(2);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 30);
}

TEST_F(LevelCountdown, BoughtMovesContinueALostLevel) {
    FieldBench bench(threeTomatoes, rt::Value::record({{"moveLimit", 1}}));
    bench.swipe(2, 5, 0, 1);
    bench.settle();
    ASSERT_EQ(bench.main->endCode(), BubbleMain::END_GAME_LOSE_MOVE);
    add(bench, BubbleEvent::ADD_MOVES, 5);
    EXPECT_EQ(bench.main->gdata->movesLeft(), 5);
    bench.settle();
    EXPECT_TRUE(bench.isOpen());
}

TEST_F(LevelCountdown, IsStoppedWhileTheLevelIsPaused) {
    BubbleMain::wait_start = true;
    FieldBench bench(quietField, timed(30));
    bench.run(1.5);
    bench.main->pause(true);
    EXPECT_TRUE(bench.main->paused());
    bench.run(5);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 29);
    for (const bool first : {true, false}) {
        bench.main->pause(false);
        bench.run(1);
        EXPECT_EQ(bench.main->gdata->timeLeft(), 28)
            << "the countdown must restart after the first pause, but not after the second pause";
        Dialog::clearQueue(); // closes the quit dialog
        if (first) bench.main->pause(true);
    }
    bench.press(4, 4); // after the second pause, the countdown restarts at the player's next touch
    bench.run(1);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 27);
}

TEST_F(LevelCountdown, StartsWhenPlayerPressesStart) {
    FieldBench bench(quietField, timed(30));
    StartLevelOnTime::getInstance().showDialog();
    bench.press(4, 4);
    bench.run(1);
    bench.main->startCountdown(); // has no effect until the player presses "Start"
    bench.run(5);
    ASSERT_TRUE(StartLevelOnTime::isOnScreen());
    EXPECT_EQ(bench.main->gdata->timeLeft(), 30);
    StartLevelOnTime::hideIfAny();
    bench.run(Dialog::HIDE_TIME + 1.1);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 29);
}

TEST_F(LevelCountdown, PausesAfterFocusLossUntilFieldIsTouched) {
    FieldBench bench(quietField, timed(30));
    rt::app().focus(false);
    bench.field().lockField(); // as during a turn
    bench.run(3.5);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 27) << "the countdown must continue during a turn";
    bench.field().unlockField();
    bench.run(5);
    bench.main->startCountdown(); // has no effect while the game window does not have the focus
    bench.run(5);
    rt::app().focus(true);
    bench.run(5);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 26) << "the countdown must only finish the second that had already begun";
    bench.press(4, 4);
    bench.run(1);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 25);
}

TEST_F(LevelCountdown, PendingTimeBonusPreventsALoss) {
    FieldBench bench(with(quietField, 3, 3, "4"), timed(30));
    bench.cell(3, 3).ball()->setExtraValue(2);
    bench.cell(3, 3).collectElement();
    bench.main->gdata->setTimeLeft(0);
    bench.main->checkEndGame();
    bench.settle();
    EXPECT_EQ(bench.main->gdata->timeLeft(), 2);
    EXPECT_TRUE(bench.isOpen());
}

TEST_F(LevelCountdown, NumberOnCollectedPieceIsAddedToRemainingSeconds) {
    FieldBench bench(with(quietField, 3, 3, "4"), timed(30));
    bench.main->gdata->setTimeLeft(10);
    bench.main->stopCountdown();
    bench.cell(3, 3).ball()->setExtraValue(2);
    bench.cell(3, 3).collectElement();
    while (bench.main->gdata->timeLeft() == 10 && bench.frame < 180) bench.run(1 / 60.0);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 12);
}
