#include "toolkit/WidgetScreen.h"

#include "level/Game.h"
#include "level/dialogs/LevelCompletedPopup.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "play/PlayedLevel.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"

using namespace hollyfen;

namespace {

struct LevelResultsTest : WidgetScreen {
    int reportCount = 0;

    LevelCompletedResultsDialog& showResultsDialog(int score, Dialog::State until = Dialog::SHOWED) {
        rt::Value level = levelRecord(5);
        level.set("scoreTargets", rt::Value::list({100, 150, 200}));
        const auto game = std::make_shared<Game>(rt::Value::record({{"level", level}}));
        game->score = score;
        LevelCompletedResultsDialog& results = LevelCompletedResultsDialog::getInstance();
        results.onComplete = [this] { ++reportCount; };
        results.showAtEnd(0, game);
        runUntil([&results, until] { return results.currentState() == until; });
        return results;
    }
};

} // namespace

TEST_F(LevelResultsTest, WinIsSentToServerAfterTheLastStarAppears) {
    struct Case {
        int score, stars;
        double report; // seconds from the moment when the dialog is fully open until the win is reported
    };
    for (const auto& [score, stars, report] : {Case{149, 1, 0.7}, {150, 2, 0.95}, {200, 3, 1.2}}) {
        SCOPED_TRACE(score);
        LevelCompletedResultsDialog& results = showResultsDialog(score);
        EXPECT_EQ(results.getChild<rt::Text>("scoreCountText").text(), std::to_string(score) + "000");
        reportCount = 0;
        EXPECT_NEAR(runUntil([this] { return reportCount > 0; }), report, 0.05);
        int shown = 0;
        for (const char* const star : {"star1", "star2", "star3"}) shown += results.getChild(star).isVisible();
        EXPECT_EQ(shown, stars);
        driver.press("btnContinue");
        runUntil([] { return !LevelCompletedResultsDialog::existingInstance(); });
    }
}

TEST_F(LevelResultsTest, ClosingResultsEarlyStillSendsTheWinToServer) {
    for (const Dialog::State moment : {Dialog::SHOWING, Dialog::SHOWED}) {
        reportCount = 0;
        showResultsDialog(240, moment).hide();
        driver.run(1.5);
        EXPECT_FALSE(LevelCompletedResultsDialog::hasInstance());
        EXPECT_EQ(reportCount, 1);
    }
}

TEST_F(LevelResultsTest, ShareButtonAppearsFromLevelTenOn) {
    Main::MAX_LVL_AVAILABLE = 15;
    PellSocApi::setNetwork(PellSocApi::FBMOBILE);
    for (const int level : {9, 10}) {
        Main::player.setLevel(level);
        LevelCompletedResultsDialog& results = showResultsDialog(110);
        EXPECT_EQ(results.getChild("btnShare").isVisible(), level == 10);
        EXPECT_EQ(results.getChild("btnContinue").isVisible(), level == 9);
        results.hide();
        driver.run(1.5);
    }
}

TEST_F(LevelResultsTest, PlayerGetsOneLifeBackAfterAWin) {
    Connection::load()["user"].set("life", 3);
    Connection::saveWin(5, 110);
    bool left = false;
    LevelCompletedPopup& banner = LevelCompletedPopup::getInstance();
    banner.onHideComplete = [&left] { left = true; };
    banner.showNormal();
    EXPECT_EQ(Main::player.life, 4);
    EXPECT_EQ(banner.getChild<rt::Text>("tfWord2").text(), "COMPLETE!");
    EXPECT_NEAR(runUntil([&left] { return left; }), 0.5 + 0.666 + 1 + 0.666, 0.1);
    EXPECT_FALSE(LevelCompletedPopup::hasInstance());
}
