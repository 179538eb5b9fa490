#include "play/GameTest.h"

#include "level/BubbleLog.h"
#include "level/balls/storages/StorageBall.h"
#include "level/dialogs/QuitLevelDialog.h"
#include "level/dialogs/RetryLevelDialog.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/data/Json.h"
#include "runtime/sound/Sound.h"

#include <algorithm>

using namespace hollyfen;

// Plays a level in the real game, including the screens before and after the level.
class LevelScreenTest : public GameTest {
protected:
    LevelPlayer levelPlayer;
    std::vector<std::string> reportedResults;

    LevelScreenTest() {
        BubbleLog::logLineListener = [this](const std::string& line) {
            if (line.starts_with("report")) reportedResults.push_back(line);
        };
    }
    ~LevelScreenTest() override { BubbleLog::logLineListener = nullptr; }

    template <class Condition>
    void runUntil(Condition&& condition) {
        for (int tenth = 0; tenth < 300 && !condition(); ++tenth) driver.run(0.1);
        ASSERT_TRUE(condition());
    }
    void openLevel(const rt::Value& record) {
        start();
        Display::switchScreen(Display::GAME_SCREEN, {.delayFrames = 60, .level = record, .amulets = rt::Value::record()});
        runUntil([this] { return LevelPlayer::hasLevel() && levelPlayer.level().canEscapeGame; });
        levelPlayer.skipIntro();
    }
    static rt::Value levelWithTomatoTarget(const std::string& pieces, int tomatoes) {
        return levelRecord(pieces,
                           rt::Value::record({{"moveLimit", 3}, {"questRequirements", rt::Value::record({{"4", tomatoes}})}}));
    }
};

TEST_F(LevelScreenTest, WinIsSentToServerOnce) {
    openLevel(levelWithTomatoTarget(fieldBeforeTomatoMatch, 3));
    levelPlayer.makeMove({2, 5, true});
    runUntil([] { return !LevelPlayer::hasLevel(); });
    driver.run(5);
    ASSERT_EQ(reportedResults.size(), 1u);
    EXPECT_TRUE(reportedResults[0].starts_with("report 2 ") && reportedResults[0].ends_with(" 0")) << reportedResults[0];
}

TEST_F(LevelScreenTest, SpecialPiecePlaysSoundAtLevelStart) {
    start();
    Display::switchScreen(Display::GAME_SCREEN, {.level = levelWithTomatoTarget(replaceInRow(fieldWithoutMatches, 5, 6, "22"), 3),
                                                 .amulets = rt::Value::record()});
    std::vector<std::string> heard;
    for (int frame = 0; frame < 300 && std::ranges::find(heard, "get_hoc") == heard.end(); ++frame) {
        driver.run(1 / 60.0);
        heard = rt::sound().takePlayedSounds();
    }
    ASSERT_FALSE(heard.empty());
    EXPECT_GT(levelPlayer.field().getBallByPosition(5, 6)->toGlobal({}).y, 0);
}

// The results dialog reports the win to the server. This dialog would never open if the player could start another level first.
TEST_F(LevelScreenTest, MapIgnoresInputAfterAWinUntilResultsAppear) {
    openLevel(levelWithTomatoTarget(fieldBeforeTomatoMatch, 3));
    levelPlayer.makeMove({2, 5, true});
    runUntil([] { return !LevelPlayer::hasLevel(); });
    runUntil([this] {
        for (const char* const button : {"1", "btnShop"}) EXPECT_THROW(driver.touchPoint(button), drive::ActionError) << button;
        if (Dialog::hasAnyDialog()) return true;
        return driver.pressKey("back"), false;
    });
    EXPECT_TRUE(Display::isMap());
}

// When the banner "Level complete" appears, a special piece is still on the field. This piece must not explode, because the game
// closes the level without waiting for explosions.
TEST_F(LevelScreenTest, LevelIsWonIfTargetsAreMetButNoMoveIsPossible) {
    openLevel(levelWithTomatoTarget(replaceInRow(fieldWithoutMatches, 5, 1, "22"), 0));
    levelPlayer.level().checkEndGame(BubbleMain::END_GAME_NO_POSSIBLES);
    runUntil([] { return !LevelPlayer::hasLevel(); });
}

// The countdown must stop when the player quits. If the time ran out before the retry dialog opens, the loss would be reported
// twice.
TEST_F(LevelScreenTest, QuittingInTheLastSecondSendsOnlyOneLossToServer) {
    rt::Value record = levelWithTomatoTarget(fieldWithoutMatches, 9);
    record.set("type", "time");
    record.set("timeLimit", 2);
    openLevel(record);
    driver.run(1.7);
    levelPlayer.level().setPaused(true);
    runUntil([] { return QuitLevelDialog::getInstance().currentState() == Dialog::SHOWED; });
    driver.press("btnCancel");
    runUntil([] { return RetryLevelDialog::getInstance().currentState() == Dialog::SHOWED; });
    EXPECT_EQ(levelPlayer.level().gameState->timeLeft(), 1) << "the countdown must stop when the player quits";
    driver.press("close_button");
    driver.run(5);
    ASSERT_EQ(reportedResults.size(), 1u);
    EXPECT_TRUE(reportedResults[0].ends_with(" 4")) << reportedResults[0];
}

// At this window size, the settings buttons cover a corner of the field. A tap there must not pour the potion.
TEST_F(LevelScreenTest, OpeningTheQuitDialogKeepsSelectedPotion) {
    driver.options.width = 800, driver.options.height = 1280;
    rt::Value record = levelWithTomatoTarget(replaceInRow(fieldWithoutMatches, 2, 2, "710"), 9);
    record.set("baskets", *rt::json::parse(R"({"22": {"2": 1, "4": 1, "charges": 1}})"));
    openLevel(record);
    for (const int vegetable : {2, 4})
        static_cast<StorageBall&>(*levelPlayer.field().getBallByPosition(2, 2)).collectItem(vegetable, {});
    levelPlayer.tap(2, 2);
    driver.press("btnSettings");
    driver.run(1);
    driver.press("btnExit");
    levelPlayer.tap(0, 0); // taps the corner while the quit dialog is not visible yet
    runUntil([] { return QuitLevelDialog::getInstance().currentState() == Dialog::SHOWED; });
    driver.press("btnContinue");
    driver.run(5);
    EXPECT_TRUE(levelPlayer.field().isCauldronJugActive);
}
