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

// Limits of a level: what changes them, and what happens at their end.
class Countdown : public SteppedApp {
protected:
    ~Countdown() override { UserBoosters::setList(rt::Value::list()); }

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

TEST_F(Countdown, AmuletsRaiseTheLimitOfTheirKindOfLevel) {
    own({ShopListItems::AMULET_OF_TIME, ShopListItems::AMULET_OF_MOVEMENT, ShopListItems::AMULET_OF_SAINT_PUMPKIN,
         ShopListItems::VIP_SUBSCRIPTION_NEW});
    EXPECT_EQ(FieldBench(quietField, timed(60)).main->gdata->timeLimit, 79);
    EXPECT_EQ(FieldBench(quietField).main->gdata->maxMoves, 32);
}

TEST_F(Countdown, ATurnUnderWayIsPlayedToItsEndBeforeTheTimeDecides) {
    for (const bool valid : {true, false}) { // a refused swap ends without a decision of its own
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

TEST_F(Countdown, BoughtTimeReopensTheLevelUpToItsLimit) {
    FieldBench bench(quietField, timed(3));
    bench.run(5);
    ASSERT_EQ(bench.main->endCode(), BubbleMain::END_GAME_LOSE_TIME);
    add(bench, BubbleEvent::ADD_TIME, 15);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 3);
    EXPECT_FALSE(GamePanel::stopGame());
    EXPECT_TRUE(bench.isOpen());
    bench.run(1.1);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 2) << "the clock runs again";
}

TEST_F(Countdown, StopsAtZeroWhenABugHasEatenTheTime) {
    FieldBench bench(quietField, timed(30));
    bench.run(0.5);
    bench.main->gdata->setTimeLeft(0); // between two ticks
    bench.run(1);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 0);
    EXPECT_EQ(bench.main->endCode(), BubbleMain::END_GAME_LOSE_TIME);
}

TEST_F(Countdown, NoTouchStartsTheClockOfALostLevel) {
    FieldBench bench(quietField, timed(30));
    bench.main->endGame(BubbleMain::END_GAME_CHERRY_BOOM);
    bench.press(4, 4);
    bench.run(2);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 30);
}

TEST_F(Countdown, BoughtMovesReopenALostLevel) {
    FieldBench bench(threeTomatoes, rt::Value::record({{"moveLimit", 1}}));
    bench.swipe(2, 5, 0, 1);
    bench.settle();
    ASSERT_EQ(bench.main->endCode(), BubbleMain::END_GAME_LOSE_MOVE);
    add(bench, BubbleEvent::ADD_MOVES, 5);
    EXPECT_EQ(bench.main->gdata->movesLeft(), 5);
    bench.settle();
    EXPECT_TRUE(bench.isOpen());
}

TEST_F(Countdown, APausedLevelStandsStill) {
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
        EXPECT_EQ(bench.main->gdata->timeLeft(), 28) << "only the first resume starts the clock";
        Dialog::clearQueue(); // the question whether to leave has been answered
        if (first) bench.main->pause(true);
    }
    bench.press(4, 4); // later the next touch does
    bench.run(1);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 27);
}

TEST_F(Countdown, StandsUntilStartIsPressedWhateverThePlayerHasBegunBeforeThatWindowCame) {
    FieldBench bench(quietField, timed(30));
    StartLevelOnTime::getInstance().showDialog();
    bench.press(4, 4);
    bench.run(1);
    bench.main->startCountdown(); // as at the end of a booster
    bench.run(5);
    ASSERT_TRUE(StartLevelOnTime::isOnScreen());
    EXPECT_EQ(bench.main->gdata->timeLeft(), 30);
    StartLevelOnTime::hideIfAny();
    bench.run(Dialog::HIDE_TIME + 1.1);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 29);
}

TEST_F(Countdown, StandsBehindAnotherWindowUntilTheFieldIsTouched) {
    FieldBench bench(quietField, timed(30));
    rt::app().focus(false);
    bench.field().lockField(); // as in a turn
    bench.run(3.5);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 27) << "a turn costs its time";
    bench.field().unlockField();
    bench.run(5);
    bench.main->startCountdown(); // as at the end of what the player has begun
    bench.run(5);
    rt::app().focus(true);
    bench.run(5);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 26) << "the second that had begun";
    bench.press(4, 4);
    bench.run(1);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 25);
}

TEST_F(Countdown, SecondsOnTheirWayToTheClockSaveTheLevel) {
    FieldBench bench(with(quietField, 3, 3, "4"), timed(30));
    bench.cell(3, 3).ball()->setExtraValue(2);
    bench.cell(3, 3).collectElement();
    bench.main->gdata->setTimeLeft(0);
    bench.main->checkEndGame();
    bench.settle();
    EXPECT_EQ(bench.main->gdata->timeLeft(), 2);
    EXPECT_TRUE(bench.isOpen());
}

TEST_F(Countdown, ExtraValueGivesSecondsAlsoBeforeItsBadgeShows) {
    FieldBench bench(with(quietField, 3, 3, "4"), timed(30));
    bench.main->gdata->setTimeLeft(10);
    bench.main->stopCountdown();
    bench.cell(3, 3).ball()->setExtraValue(2);
    bench.cell(3, 3).collectElement();
    while (bench.main->gdata->timeLeft() == 10 && bench.frame < 180) bench.run(1 / 60.0);
    EXPECT_EQ(bench.main->gdata->timeLeft(), 12);
}
