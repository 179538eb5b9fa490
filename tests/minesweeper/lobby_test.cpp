#include "minesweeper/MiniGameTest.h"

#include "base/lang/LangManager.h"
#include "minesweeper/dialogs/MinerCherryExplode.h"
#include "minesweeper/dialogs/MinerDialog.h"
#include "minesweeper/dialogs/MinerHelpDialog.h"
#include "minesweeper/dialogs/MinerQuitDialog.h"
#include "minesweeper/dialogs/MinerRules.h"
#include "minesweeper/dialogs/MinerTopListWinner.h"
#include "minesweeper/dialogs/MinerWinGame.h"
#include "play/Gallery.h"
#include "play/PlayedLevel.h"
#include "play/Readable.h"
#include "server/Connection.h"
#include "toolkit/windows/LevelLoadingPanel.h"

using namespace hollyfen;

namespace {

struct MinesweeperLobby : MiniGameTest {
    std::string topList() const { // returns all rows of the top list, including rows that are scrolled out of view
        std::string rows;
        for (const auto& item : driver.find("top_name")->parent()->parent()->childList()) {
            const auto& row = dynamic_cast<const Container&>(*item);
            rows +=
                fmt::format("{} {}{}|", row.getChild<rt::Text>("top_name").text(), row.getChild<rt::Text>("prize_counter").text(),
                            row.getChild("top_item_bg_second").isVisible() ? " me" : "");
        }
        return rows;
    }
};

} // namespace

TEST_F(MinesweeperLobby, RulesOpenAutomaticallyOnlyOnFirstVisit) {
    openMapAs({.level = 12, .friends = 6});
    press("mines_btn");
    EXPECT_TRUE(world.lastRequest("top_miner_game").commandParameters["miner_type"].isNull());
    ASSERT_EQ(windowNames(), "MinerRules");
    press("play_button", 3);
    EXPECT_EQ(topList(), "1. Luca 500|2. Chloé 400|3. Anna 300|4. Pyotr 200|5. Tom 100|6. Ol`ga x3|7. Robin x3 me|");
    press("master_diff", 0.1);
    pressBack();
    expectMapReacts();

    press("mines_btn");
    press("help_btn", 3);
    press("play_button", 6);
    EXPECT_EQ(world.lastRequest("start_miner_game").commandParameters["type"].integer(), 3);
    EXPECT_EQ(textOf("cherry_counter"), "16");
    press("rules_btn");
    EXPECT_FALSE(canPress("close_button"));
    press("play_button", 3);
    EXPECT_EQ(windowNames(), "");
    EXPECT_EQ(sentCommandCount("start_miner_game"), 1);
}

TEST_F(MinesweeperLobby, ShowsNewStarsBeforeServerConfirmation) {
    openMapAs({.level = 12, .friends = 6});
    openLobby();
    pressBack();
    world.setServerCondition({world::Condition::Silent}, "game");
    Connection::endMinerGame(MinerManager::STATUS_WIN, rt::Value::record({{"stars", 2600}}));
    MinerDialog::open();
    driver.run(2);
    EXPECT_EQ(topList(), "1. Luca 500|2. Chloé 400|3. Anna 300|4. Pyotr 200|5. Tom 100|6. Robin x3 me|7. Ol`ga x3|");
    EXPECT_EQ(textOf("you_level") + " " + textOf("you_star_counter"), "6 2600");
    const std::string texts = driver.visibleTexts();
    EXPECT_NE(texts.find("2600"), texts.rfind("2600")) << "the player's row in the top list should also show the new stars";
}

TEST_F(MinesweeperLobby, OpensAutomaticallyWhenNoLivesAreLeft) {
    openMapAs();
    myAccount()["user"].set("life", 1);
    press("11", 3);
    press("btnPlay", 10);
    pressBack();
    driver.run(2);
    ASSERT_EQ(windowNames(), "QuitLevelDialog");
    press("btnCancel", 3);
    ASSERT_EQ(windowNames(), "RetryLevelDialog");
    ASSERT_EQ(Main::player.life, 0);
    press("close_button", 7);
    ASSERT_EQ(windowNames(), "MinerRules");
    press("close_button", 3);
    ASSERT_EQ(windowNames(), "MinerDialog");
    pressBack();

    press("11", 3);
    ASSERT_EQ(windowNames(), "NoMoreLivesDialog");
    press("close_button", 3);
    ASSERT_EQ(windowNames(), "MinerDialog");
    startGame(knownMines);
}

TEST_F(MinesweeperLobby, GuestCannotAskFriendsForHelpAfterHittingAMine) {
    startAsGuest(12, 18);
    goToMap();
    openLobby();
    EXPECT_TRUE(topList().ends_with("|10. You x3 me|")) << topList();
    EXPECT_FALSE(driver.find("avatar_frame")->isVisible());
    startGame(knownMines);
    tapCell(11);
    driver.run(5);
    ASSERT_EQ(windowNames(), "MinerCherryExplode");
    world.setServerCondition({world::Condition::Down}, "game");
    press("play_btn", 7);
    ASSERT_EQ(windowNames(), "MinerDialog");
    EXPECT_TRUE(showsText("Free games left: 4")) << "a game that could not start should not use up a free game";

    MinerManager::freeGames = 0;
    driver.run(1);
    press("play_btn_money");
    EXPECT_EQ(windowNames(), "MinerDialog BuySeedsPopup");
    pressBack();
    pressBack();
    press("mines_btn", 1);
    EXPECT_EQ(windowNames(), "");
    EXPECT_TRUE(showsText("No network connection"));
}

TEST_F(MinesweeperLobby, StaysOpenUntilTheGameStarts) {
    openMapAs();
    openLobby();
    world.setCommandAnswer("start_miner_game", "{}");
    // The server responds after 7 seconds. All taps in this test come before that.
    world.setServerCondition({world::Condition::Late, 7}, "game");
    std::vector<rt::Point> buttons;
    for (const char* button : {"play_btn", "play_btn", "close_button", "help_btn"}) buttons.push_back(driver.touchPoint(button));
    for (const rt::Point button : buttons) driver.tap(button), driver.run(1);
    EXPECT_TRUE(LevelLoadingPanel::isSpinnerKeptVisible());
    MinerManager::timeLeft = 1;
    driver.pressKey("back");
    driver.run(1);
    EXPECT_TRUE(MinerDialog::isShown());
    driver.run(10);
    EXPECT_TRUE(MinesweeperManager::activeGame());
    EXPECT_EQ(sentCommandCount("start_miner_game"), 1);
}

TEST_F(MinesweeperLobby, PlayerSeesAnErrorIfMinesweeperCannotStart) {
    openMapAs();
    openLobby();
    for (const char* const answer : {"error", R"({"error": "busy"})", "One moment", ""}) {
        if (*answer)
            world.setCommandAnswer("start_miner_game", answer);
        else
            world.setServerCondition({world::Condition::Silent}, "game");
        press("play_btn", *answer ? 0.5 : 8);
        EXPECT_TRUE(showsText("No network connection")) << "this response should cause an error message: " << answer;
        driver.run(4);
    }
    world.setServerCondition({}, "game");
    world.setResponse("start_miner_game");
    startGame(knownMines);
}

TEST_F(MinesweeperLobby, PlayerGetsNewFreeGamesDuringATournament) {
    openMapAs();
    setFreeGameCount(0);
    openLobby();
    EXPECT_EQ(textOf("play_btn_money/price_txt"), "19");
    for (const auto& [seconds, wait] : {std::pair{3602, "1:00:01"}, {99'998'090, "1157 d 9 h"}}) {
        MinerManager::timeBeforeNextGame = seconds;
        driver.run(1);
        EXPECT_TRUE(showsText(wait)) << "the lobby should show " << wait << ", but it shows " << textOf("text_cherry_explosion");
    }
    world.setCommandAnswer("miner_up", R"({"miner_up": {"statistic": {"free_games": 4, "end_time": 5}}})");
    MinerManager::timeBeforeNextGame = 1;
    driver.run(2.5);
    EXPECT_TRUE(showsText("Free games left: 4") && canPress("play_btn"));
    driver.run(5);
    EXPECT_FALSE(canPress("mines_btn"));
    const int before = sentCommandCount("miner_up");
    for (int times = 0; times < 3; ++times) Connection::upMinerData();
    driver.run(0.1);
    EXPECT_EQ(sentCommandCount("miner_up"), before + 1) << "only one request should be sent at a time";
    expectMapReacts();
    leaveGameAndReturn();
    driver.run(2);
    press("mines_btn", 3);
    EXPECT_EQ(windowNames(), "MinerDialog") << "the list of sales from the server should enable the next tournament";
    world.setResponse("miner_up");
    MinerManager::timeLeft = 1;
    driver.run(4);
    press("mines_btn", 3);
    EXPECT_EQ(windowNames(), "MinerDialog") << "the game server should enable the next tournament";
    pressBack();
    world.setCommandAnswer("top_miner_game", R"({"miner_data": {"statistic": {"end_time": 0}}})");
    press("mines_btn", 1);
    EXPECT_FALSE(canPress("mines_btn")) << "the button should be hidden until the next tournament begins";
    expectMapReacts();
}

TEST_F(MinesweeperLobby, TournamentPrizeIsShownAfterTheCurrentGame) {
    startGameWithKnownMines();
    for (const bool serverAnswers : {true, false}) {
        myAccount()["miner"].set("stars", 2600);
        myAccount()["miner"].set("round_ends", world::World::now());
        MinerManager::timeLeft = 1;
        driver.run(2);
        if (!serverAnswers) world.setServerCondition({world::Condition::Down}, "game");
        MinesweeperManager::closeGame();
        driver.run(7);
        if (!serverAnswers) break;
        ASSERT_EQ(windowNames(), "MinerTopListWinner");
        press("close_button", 4);
        ASSERT_EQ(windowNames(), "MinerDialog");
        driver.run(2);
        startGame(knownMines);
    }
    expectMapReacts();
}

TEST_F(MinesweeperLobby, PrizeIsShownOnlyOnTheMap) {
    const auto announcePrize = [] {
        MinerManager::instance().setData(
            *rt::json::parse(R"({"reward": {"place": 8, "count": 3, "type": "booster", "id": "3"}})"));
    };
    openMapAs();
    openLobby();
    for (const bool behindTheLobby : {true, false}) {
        if (behindTheLobby) announcePrize();
        driver.run(1);
        startGame(knownMines);
        if (!behindTheLobby) announcePrize();
        driver.run(3);
        EXPECT_EQ(windowNames(), "");
        MinesweeperManager::closeGame();
        driver.run(7);
        if (windowNames() == "MinerDialog") press("close_button", 3);
        ASSERT_EQ(windowNames(), "MinerTopListWinner");
        EXPECT_TRUE(showsText("Your place: 8") && showsText("x 3"));
        press("close_button", 4);
        if (windowNames().empty()) press("mines_btn", 3); // opens the lobby if it is not open yet
    }
}

TEST_F(MinesweeperLobby, PendingLevelDialogDoesNotInterruptMinesweeper) {
    openMapAs({.level = 16, .friends = 16});
    openLobby();
    press("close_button", 3);
    openLevelOnScreen(driver, levelRecord(16));
    driver.run(5);
    BubbleMain::getInstance()->gameState->score = 100;
    BubbleMain::getInstance()->endGame(BubbleMain::END_GAME_WIN);
    for (int second = 0; second < 30 && windowNames() != "LevelCompletedResultsDialog"; ++second) driver.run(1);
    driver.run(4);
    press("close_button", 0.8);
    press("mines_btn", 5); // during these 5 seconds, the marker on the map walks to the next level
    EXPECT_FALSE(Map::IS_LEVEL_INFO_SHOWN);
    for (const char* const dialog : {"BoosterUnlockedDialog", "BeatFriendOnMapDialog"}) {
        ASSERT_EQ(windowNames(), dialog);
        press("close_button", 3);
    }
    ASSERT_EQ(windowNames(), "MinerDialog");
    Map::showLevelInfo("17", true); // the dialog for level 17 must not open during minesweeper
    driver.run(2);
    startGame(knownMines);
    driver.run(3);
    EXPECT_EQ(windowNames(), "");
    EXPECT_FALSE(LevelLoadingPanel::onScreen);
}

struct MinesweeperLayout : MiniGameTest, testing::WithParamInterface<const char*> {};

TEST_P(MinesweeperLayout, WindowsAndPanelFitPortraitAndLandscape) {
    const auto look = [this](const rt::DisplayObject& object, int width, int height) {
        driver.resize(width, height);
        driver.run(0.3);
        expectReadable(object);
    };
    driver.options.width = 540, driver.options.height = 960;
    openMapAs({.level = 12, .gold = 12000, .friends = 14});
    LangManager::load(GetParam());
    openLobby();
    look(*Dialog::currentWindow(), 960, 540);
    look(*Dialog::currentWindow(), 540, 960);
    startGame(knownMines);
    for (const auto& [width, height] :
         {std::pair{1200, 540}, {540, 1200}, {720, 540}, {540, 720}, {540, 810}, {540, 960}, {600, 600}})
        look(*driver.find("panel_tips")->parent(), width, height);
    for (const gallery::Window& window : gallery::miniGameWindows()) {
        window.open();
        driver.run(1.5);
        look(*Dialog::currentWindow(), 960, 540);
        look(*Dialog::currentWindow(), 540, 960);
        Dialog::currentWindow()->destruct();
    }
}

INSTANTIATE_TEST_SUITE_P(Languages, MinesweeperLayout, testing::ValuesIn(LangManager::ALL));
