#include "app/Main.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/BubbleEvent.h"
#include "level/dialogs/StartLevelOnTime.h"
#include "level/hud/GamePanel.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/SteppedApp.h"
#include "toolkit/windows/Dialog.h"

using namespace hollyfen;

// Tests the countdown of levels with a time limit. Also tests how the player continues a lost level by buying time or moves.
class LevelCountdown : public SteppedApp {
protected:
    ~LevelCountdown() override { UserBoosters::setList(rt::Value::list()); }

    static void giveItems(std::initializer_list<int> items) {
        rt::Value list = rt::Value::list();
        for (const int id : items) list.push(rt::Value::record({{"booster_id", id}, {"count", 1}, {"days", 9000}}));
        UserBoosters::setList(list);
    }
    static rt::Value timedLevelSettings(int seconds) {
        return rt::Value::record(
            {{"type", "time"}, {"timeLimit", seconds}, {"questRequirements", rt::Value::record({{"4", 99}})}});
    }
    static void addTimeOrMoves(TestLevel& testLevel, const char* event, const rt::Value& what) {
        testLevel.main->dispatcher.dispatch(BubbleEvent(event, what));
    }
};

TEST_F(LevelCountdown, AmuletsAddExtraTimeAndMoves) {
    giveItems({ShopListItems::AMULET_OF_TIME, ShopListItems::AMULET_OF_MOVEMENT, ShopListItems::AMULET_OF_SAINT_PUMPKIN,
               ShopListItems::VIP_SUBSCRIPTION_NEW});
    EXPECT_EQ(TestLevel(fieldWithoutMatches, timedLevelSettings(60)).main->gameState->timeLimit, 79);
    EXPECT_EQ(TestLevel(fieldWithoutMatches).main->gameState->maxMoves, 32);
}

TEST_F(LevelCountdown, CurrentTurnFinishesEvenIfTimeRunsOut) {
    for (const bool valid : {true, false}) { // true: the swap makes a match; false: the swap makes no match and is reverted
        TestLevel testLevel(fieldBeforeTomatoMatch, timedLevelSettings(2));
        while (testLevel.main->gameState->timeLeft() > 1) testLevel.run(1 / 60.0);
        testLevel.run(0.9);
        if (valid)
            testLevel.swipe(2, 5, 0, 1);
        else
            testLevel.swipe(4, 0, 1, 0);
        testLevel.run(0.15);
        EXPECT_EQ(testLevel.main->gameState->timeLeft(), 0);
        EXPECT_FALSE(testLevel.hasEnded());
        testLevel.runUntilReady();
        testLevel.run(1);
        EXPECT_EQ(testLevel.main->outcome(), BubbleMain::END_GAME_LOSE_TIME);
    }
}

TEST_F(LevelCountdown, BoughtTimeContinuesALostLevel) {
    TestLevel testLevel(fieldWithoutMatches, timedLevelSettings(3));
    testLevel.run(5);
    ASSERT_EQ(testLevel.main->outcome(), BubbleMain::END_GAME_LOSE_TIME);
    addTimeOrMoves(testLevel, BubbleEvent::ADD_TIME, 15);
    EXPECT_EQ(testLevel.main->gameState->timeLeft(), 3);
    EXPECT_FALSE(GamePanel::stopGame());
    EXPECT_TRUE(testLevel.isOpen());
    testLevel.run(1.1);
    EXPECT_EQ(testLevel.main->gameState->timeLeft(), 2) << "the countdown must run again";
}

TEST_F(LevelCountdown, NeverGoesBelowZero) {
    TestLevel testLevel(fieldWithoutMatches, timedLevelSettings(30));
    testLevel.run(0.5);
    // Simulates an insect that attacks the clock (see BugBall). The attack happens between two ticks of the countdown, and the
    // player loses all the time that is left.
    testLevel.main->gameState->setTimeLeft(0);
    testLevel.run(1);
    EXPECT_EQ(testLevel.main->gameState->timeLeft(), 0);
    EXPECT_EQ(testLevel.main->outcome(), BubbleMain::END_GAME_LOSE_TIME);
}

TEST_F(LevelCountdown, TouchDoesNotRestartCountdownAfterALoss) {
    TestLevel testLevel(fieldWithoutMatches, timedLevelSettings(30));
    testLevel.main->endGame(BubbleMain::END_GAME_CHERRY_BOOM);
    testLevel.press(4, 4);
    testLevel.run(2);
    EXPECT_EQ(testLevel.main->gameState->timeLeft(), 30);
}

TEST_F(LevelCountdown, BoughtMovesContinueALostLevel) {
    TestLevel testLevel(fieldBeforeTomatoMatch, rt::Value::record({{"moveLimit", 1}}));
    testLevel.swipe(2, 5, 0, 1);
    testLevel.runUntilReady();
    ASSERT_EQ(testLevel.main->outcome(), BubbleMain::END_GAME_LOSE_MOVE);
    addTimeOrMoves(testLevel, BubbleEvent::ADD_MOVES, 5);
    EXPECT_EQ(testLevel.main->gameState->movesLeft(), 5);
    testLevel.runUntilReady();
    EXPECT_TRUE(testLevel.isOpen());
}

TEST_F(LevelCountdown, IsStoppedWhileTheLevelIsPaused) {
    BubbleMain::wait_start = true;
    TestLevel testLevel(fieldWithoutMatches, timedLevelSettings(30));
    testLevel.run(1.5);
    testLevel.main->setPaused(true);
    EXPECT_TRUE(testLevel.main->isPaused());
    testLevel.run(5);
    EXPECT_EQ(testLevel.main->gameState->timeLeft(), 29);
    for (const bool first : {true, false}) {
        testLevel.main->setPaused(false);
        testLevel.run(1);
        EXPECT_EQ(testLevel.main->gameState->timeLeft(), 28)
            << "the countdown must restart after the first pause, but not after the second pause";
        Dialog::clearQueue(); // closes the quit dialog
        if (first) testLevel.main->setPaused(true);
    }
    testLevel.press(4, 4); // after the second pause, the countdown restarts at the player's next touch
    testLevel.run(1);
    EXPECT_EQ(testLevel.main->gameState->timeLeft(), 27);
}

TEST_F(LevelCountdown, StartsWhenPlayerPressesStart) {
    TestLevel testLevel(fieldWithoutMatches, timedLevelSettings(30));
    StartLevelOnTime::getInstance().showDialog();
    testLevel.press(4, 4);
    testLevel.run(1);
    testLevel.main->startCountdown(); // has no effect until the player presses "Start"
    testLevel.run(5);
    ASSERT_TRUE(StartLevelOnTime::isOnScreen());
    EXPECT_EQ(testLevel.main->gameState->timeLeft(), 30);
    StartLevelOnTime::hideIfOpen();
    testLevel.run(Dialog::HIDE_TIME + 1.1);
    EXPECT_EQ(testLevel.main->gameState->timeLeft(), 29);
}

TEST_F(LevelCountdown, PausesAfterFocusLossUntilFieldIsTouched) {
    TestLevel testLevel(fieldWithoutMatches, timedLevelSettings(30));
    rt::app().setFocus(false);
    testLevel.field().lockField(); // as during a turn
    testLevel.run(3.5);
    EXPECT_EQ(testLevel.main->gameState->timeLeft(), 27) << "the countdown must continue during a turn";
    testLevel.field().unlockField();
    testLevel.run(5);
    testLevel.main->startCountdown(); // has no effect while the game window does not have the focus
    testLevel.run(5);
    rt::app().setFocus(true);
    testLevel.run(5);
    EXPECT_EQ(testLevel.main->gameState->timeLeft(), 26) << "the countdown must only finish the second that had already begun";
    testLevel.press(4, 4);
    testLevel.run(1);
    EXPECT_EQ(testLevel.main->gameState->timeLeft(), 25);
}

TEST_F(LevelCountdown, PendingTimeBonusPreventsALoss) {
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 3, 3, "4"), timedLevelSettings(30));
    testLevel.cell(3, 3).ball()->setExtraValue(2);
    testLevel.cell(3, 3).collectElement();
    testLevel.main->gameState->setTimeLeft(0);
    testLevel.main->checkEndGame();
    testLevel.runUntilReady();
    EXPECT_EQ(testLevel.main->gameState->timeLeft(), 2);
    EXPECT_TRUE(testLevel.isOpen());
}

TEST_F(LevelCountdown, NumberOnCollectedPieceIsAddedToRemainingSeconds) {
    TestLevel testLevel(replaceInRow(fieldWithoutMatches, 3, 3, "4"), timedLevelSettings(30));
    testLevel.main->gameState->setTimeLeft(10);
    testLevel.main->stopCountdown();
    testLevel.cell(3, 3).ball()->setExtraValue(2);
    testLevel.cell(3, 3).collectElement();
    while (testLevel.main->gameState->timeLeft() == 10 && testLevel.frame < 180) testLevel.run(1 / 60.0);
    EXPECT_EQ(testLevel.main->gameState->timeLeft(), 12);
}
