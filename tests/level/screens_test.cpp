#include "play/GameTest.h"

#include "level/BubbleLog.h"
#include "level/balls/storages/StorageBall.h"
#include "level/dialogs/QuitLevelDialog.h"
#include "level/dialogs/RetryLevelDialog.h"
#include "play/FieldBench.h"
#include "play/Pictures.h"
#include "runtime/data/Json.h"
#include "runtime/sound/Sound.h"

#include <algorithm>

using namespace hollyfen;

// A level with the real screens around it.
class LevelOnScreen : public GameTest {
protected:
    LevelPlayer player;
    std::vector<std::string> reports;

    LevelOnScreen() {
        BubbleLog::watcher = [this](const std::string& line) {
            if (line.starts_with("report")) reports.push_back(line);
        };
    }
    ~LevelOnScreen() override { BubbleLog::watcher = nullptr; }

    template <class Condition>
    void runUntil(Condition&& condition) {
        for (int tenth = 0; tenth < 300 && !condition(); ++tenth) driver.run(0.1);
        ASSERT_TRUE(condition());
    }
    void open(const rt::Value& record) {
        start();
        Display::switchScreen(Display::GAME_SCREEN, {.timeout = 60, .level = record, .amulets = rt::Value::record()});
        runUntil([this] { return LevelPlayer::hasLevel() && player.level().canEscapeGame; });
        player.skipIntro();
    }
    static rt::Value levelWith(const std::string& pieces, int tomatoes) {
        return levelRecord(pieces,
                           rt::Value::record({{"moveLimit", 3}, {"questRequirements", rt::Value::record({{"4", tomatoes}})}}));
    }
};

TEST_F(LevelOnScreen, IsWonLeftAndReportedOnce) {
    open(levelWith(threeTomatoes, 3));
    player.make({2, 5, true});
    runUntil([] { return !LevelPlayer::hasLevel(); });
    driver.run(5);
    ASSERT_EQ(reports.size(), 1u);
    EXPECT_TRUE(reports[0].starts_with("report 2 ") && reports[0].ends_with(" 0")) << reports[0];
}

TEST_F(LevelOnScreen, WhatLiesThereFromTheStartIsHeardWhenItIsSeen) {
    start();
    Display::switchScreen(Display::GAME_SCREEN,
                          {.level = levelWith(with(quietField, 5, 6, "22"), 3), .amulets = rt::Value::record()});
    std::vector<std::string> heard;
    for (int frame = 0; frame < 300 && std::ranges::find(heard, "get_hoc") == heard.end(); ++frame) {
        driver.run(1 / 60.0);
        heard = rt::sound().played();
    }
    ASSERT_FALSE(heard.empty());
    EXPECT_GT(player.field().getBallByPosition(5, 6)->toGlobal({}).y, 0);
}

// They report the win: a level that was begun before them would take their place.
TEST_F(LevelOnScreen, KeepsTheMapFrozenUntilTheResultsOfAWinHaveCome) {
    open(levelWith(threeTomatoes, 3));
    player.make({2, 5, true});
    runUntil([] { return !LevelPlayer::hasLevel(); });
    runUntil([this] {
        for (const char* const button : {"1", "btnShop"}) EXPECT_THROW(driver.at(button), drive::Refusal) << button;
        if (Dialog::hasAnyDialog()) return true;
        return driver.key("back"), false;
    });
    EXPECT_TRUE(Display::isMap());
}

// The piece that is left must not fire after the banner: nobody would wait for its cascade.
TEST_F(LevelOnScreen, NoPossibleMoveWithTheTargetsMetIsAWinToTheEnd) {
    open(levelWith(with(quietField, 5, 1, "22"), 0));
    player.level().checkEndGame(BubbleMain::END_GAME_NO_POSSIBLES);
    runUntil([] { return !LevelPlayer::hasLevel(); });
}

// The clock moves on while one window follows the other.
TEST_F(LevelOnScreen, LeftInItsLastSecondIsNotLostOnceMore) {
    rt::Value record = levelWith(quietField, 9);
    record.set("type", "time");
    record.set("timeLimit", 2);
    open(record);
    driver.run(1.7);
    player.level().pause(true);
    runUntil([] { return QuitLevelDialog::getInstance().currentState() == Dialog::SHOWED; });
    driver.press("btnCancel");
    runUntil([] { return RetryLevelDialog::getInstance().currentState() == Dialog::SHOWED; });
    EXPECT_EQ(player.level().gdata->timeLeft(), 1) << "the clock of a level that is given up stands";
    driver.press("close_button");
    driver.run(5);
    ASSERT_EQ(reports.size(), 1u);
    EXPECT_TRUE(reports[0].ends_with(" 4")) << reports[0];
}

// In this window the open settings cover the corner cell.
TEST_F(LevelOnScreen, WhoCarriesAPotionMayLeaveAndSpillsNothing) {
    driver.options.width = 800, driver.options.height = 1280;
    rt::Value record = levelWith(with(quietField, 2, 2, "710"), 9);
    record.set("baskets", *rt::json::parse(R"({"22": {"2": 1, "4": 1, "charges": 1}})"));
    open(record);
    for (const int vegetable : {2, 4})
        static_cast<StorageBall&>(*player.field().getBallByPosition(2, 2)).collectItem(vegetable, {});
    player.tap(2, 2);
    driver.press("btnSettings");
    driver.run(1);
    driver.press("btnExit");
    player.tap(0, 0); // before the window has come
    runUntil([] { return QuitLevelDialog::getInstance().currentState() == Dialog::SHOWED; });
    driver.press("btnContinue");
    driver.run(5);
    EXPECT_TRUE(player.field().isCauldronJugActive);
}
