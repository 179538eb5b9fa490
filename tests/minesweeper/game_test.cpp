#include "minesweeper/MiniGameTest.h"

#include "base/Dim.h"
#include "data/ShopListItems.h"
#include "level/boosters/BoosterManager.h"
#include "minesweeper/MinesweeperGamePanel.h"
#include "minesweeper/boosters/MinesweeperBoosterManager.h"
#include "minesweeper/dialogs/MinerDialog.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Random.h"
#include "server/Connection.h"

using namespace hollyfen;

namespace {

struct MinesweeperGame : MiniGameTest {
    std::string sentResultText() const {
        const rt::Value record = world.lastRequest("end_miner_game").commandParameters;
        std::string text;
        for (const std::string_view name : {"status", "stars", "type", "miner_type", "request", "booster"})
            if (record.has(name)) text += fmt::format("{}={} ", name, record[name].text());
        return text;
    }
    void openSafeCells(const std::vector<int>& mines, int except = -1) {
        for (int place = 0; place < 64 && !field().isWin(); ++place)
            if (place != except && std::ranges::count(mines, place) == 0) field().touch({double(place % 8), double(place / 8)});
    }
    // Checks that the visible objects among `names` are completely on the screen and do not overlap.
    void expectNoOverlap(std::initializer_list<const char*> names) const {
        const rt::Rect screen{0, 0, double(Dim::pixelWidth), double(Dim::pixelHeight)};
        std::vector<std::pair<const char*, rt::Rect>> places;
        for (const char* const name : names) {
            if (!driver.find(name)->isVisible()) continue;
            const rt::Rect place = driver.find(name)->boundsIn(rt::stage());
            EXPECT_EQ(screen.united(place), screen) << name << " should be completely on the screen";
            for (const auto& [other, taken] : places)
                EXPECT_TRUE(place.intersected(taken).empty()) << name << " should not overlap " << other;
            places.emplace_back(name, place);
        }
    }
    bool isActive(const char* button) const { return !driver.find(button)->filter() && driver.find(button)->alpha() == 1; }
};

} // namespace

TEST_F(MinesweeperGame, WinIsSentToServerBeforeStarAnimationEnds) {
    startGameWithKnownMines();
    EXPECT_FALSE(MinesweeperManager::marksMines);
    tapCell(0);
    driver.run(0.05);
    for (const int opened : {1, 4, 9, 12, 15, 15}) {
        EXPECT_EQ(field().openedCell(), opened);
        driver.run(0.2);
    }
    driver.run(2.5);
    EXPECT_EQ(textOf("star_count"), "200");

    openSafeCells(knownMines);
    ASSERT_TRUE(field().isWin());
    driver.pressKey("back");
    driver.run(0.1);
    EXPECT_EQ(sentResultText(), "status=1 stars=2600 type=1 miner_type=big ");
    while (!MinesweeperGamePanel::currentInstanse->collectedAllStas()) driver.run(0.1);
    driver.run(0.1);
    EXPECT_EQ(textOf("star_count"), "2600");
    driver.run(6);
    EXPECT_EQ(sentCommandCount("end_miner_game"), 1);
    EXPECT_TRUE(Display::isMap());
    ASSERT_EQ(windowNames(), "MinerWinGame");
    press("share_button", 3);
    ASSERT_EQ(windowNames(), "MinerDialog");
    int posts = 0;
    for (const auto& [function, arguments] : driver.fakeDevice.socialNetwork->calls) posts += function == "showFeedDialog";
    EXPECT_EQ(posts, 1);
    EXPECT_EQ(textOf("you_star_counter"), "2600");
    EXPECT_TRUE(showsText("Free games left: 4"));
    press("close_button");
    expectMapReacts();
}

TEST_F(MinesweeperGame, ControlsNeverOverlapAtAnyWindowSize) {
    const world::Player who{.level = 12};
    world::addPlayer(world, who);
    world::getOrCreateItem(world::account(world, who.network, who.id), ShopListItems::BOOST_PICK).set("count", 1);
    startGameWithKnownMines(who);
    driver.find("cherry_holder")->dispose(); // remove the cherry, because its flickering fuse changes the size of the hint panel
    constexpr std::pair<int, int> windows[] = {{1080, 2520}, {1080, 1920}, {1536, 2048}, {800, 1000}, {960, 1050},
                                               {683, 740},   {600, 600},   {740, 683},   {1000, 800}, {2048, 1536},
                                               {1550, 1000}, {1920, 1080}, {2520, 1080}};
    for (const auto& [width, height] : windows)
        for (const bool aims : {false, true}) {
            SCOPED_TRACE(fmt::format("{} x {}{}", width, height, aims ? ", with a selected booster" : ""));
            driver.resize(width, height);
            driver.run(0.5);
            if (aims) press("pick");
            expectNoOverlap({"bg_minesweeper", "panelSeeds", "start_bucket", "panel_tips", "rules_btn", "btnSettings", "pick",
                             "locust", "plus1", "cat", "boosterAcceptBtnPortr", "boosterDeclineBtnPortr", "boosterAcceptBtnLands",
                             "boosterDeclineBtnLands"});
            if (aims) press("pick");
        }
}

TEST_F(MinesweeperGame, BoughtMagicWandOpensAMineSafely) {
    startGameWithKnownMines();
    tapCell(2);
    press("pick");
    EXPECT_EQ(textOf("buy_button/price_txt"), "29");
    press("close_button");
    EXPECT_TRUE(isActive("rules_btn") && isActive("btn_accept"));
    press("pick");
    press("buy_button");
    EXPECT_NE(driver.objectTree().find("BoosterCursorView"), std::string::npos);
    EXPECT_FALSE(canPress("cat") || canPress("btnSettings") || canPress("btn_accept"));

    tapCell(2); // this cell is already open, so it cannot be selected for the booster
    press("boosterAcceptBtnPortr", 0.5);
    EXPECT_EQ(driver.find("boosterAcceptBtnPortr")->alpha(), 0.5);
    tapCell(11);
    driver.resize(1920, 1080);
    driver.run(1);
    EXPECT_EQ(driver.find("boosterAcceptBtnLands")->alpha(), 1);
    press("boosterAcceptBtnLands", 0.2);
    driver.pressKey("back");
    tapCell(0);
    EXPECT_EQ(field().openedCell(), 1) << "the field should be locked during the booster's animation";
    driver.run(3);

    EXPECT_EQ(windowNames(), "");
    EXPECT_TRUE(driver.find("cell31/bomb_icon"));
    EXPECT_EQ(textOf("cherry_counter"), "7");
    EXPECT_EQ(textOf("panelSeeds/tfTime"), "171");
    EXPECT_EQ(world::getOrCreateItem(myAccount(), 2)["count"].integer(), 0);
    EXPECT_TRUE(isActive("rules_btn") && isActive("btn_accept") && Dim::autoOrient);
    pressBack();
    driver.run(1);
    press("btnCancel", 7);
    EXPECT_EQ(sentResultText(), "status=0 stars=10 type=1 miner_type=big booster=1 ");
    EXPECT_EQ(windowNames(), "MinerDialog");
}

TEST_F(MinesweeperGame, BoosterWithoutEffectIsNotUsedUp) {
    const world::Player who{.level = 8};
    world::addPlayer(world, who);
    for (const int booster : {2, 5}) world::getOrCreateItem(world::account(world, who.network, who.id), booster).set("count", 1);
    startGameWithKnownMines(who);
    press("cat");
    EXPECT_FALSE(driver.find("cat/icon")->isVisible());
    tapCell(0);
    press("pick", 0.1);
    tapCell(34); // this cell is about to open anyway, because tapping cell 0 opens a whole area
    driver.run(1);
    EXPECT_FALSE(isActive("btn_accept"));
    press("boosterAcceptBtnPortr");
    BoosterManager::purchaiseBoosterOnServer = true;
    press("pick", 0.1);
    EXPECT_EQ(sentCommandCount("update_booster"), 0);
    EXPECT_EQ(textOf("pick/count/txt"), "1");
    EXPECT_TRUE(isActive("rules_btn") && !field().isLockField());
}

TEST_F(MinesweeperGame, PaidHintRevealsAMine) {
    world.serverData("tournament").set("cost_help", 15);
    startGameWithKnownMines({.level = 12, .gold = 29});
    // The server takes the gold for the hint, but its response is lost. The next command to the server refunds the gold.
    world.setServerCondition({world::Condition::Truncated}, "game");
    press("btn_accept");
    world.setServerCondition({}, "game");
    EXPECT_EQ(textOf("cherry_counter"), "8");
    Main::player.setCoins(3); // a wrong amount of gold; the save still contains the correct amount
    press("btn_accept");
    EXPECT_EQ(textOf("cherry_counter"), "7");
    EXPECT_EQ(textOf("panelSeeds/tfTime"), "14");
    press("btn_accept");
    EXPECT_EQ(windowNames(), "BuySeedsPopup");
}

TEST_F(MinesweeperGame, RefusedPaymentShowsAMessageAndAllowsRetry) {
    openMapAs();
    setFreeGameCount(0);
    openLobby();
    const auto pressWithGoldAtServer = [this](int gold, const char* button, double seconds) {
        myAccount()["user"].set("coins", gold); // simulates that the player has spent gold on another device
        press(button, 0.5);
        EXPECT_TRUE(showsText("Not enough gold."));
        EXPECT_EQ(Main::player.coins(), gold);
        driver.run(seconds);
        myAccount()["user"].set("coins", 200);
        Connection::syncPlayerData();
        driver.run(5);
    };
    pressWithGoldAtServer(5, "play_btn_money", 1);
    startGame(knownMines, "play_btn_money");
    pressWithGoldAtServer(4, "btn_accept", 1);
    press("btn_accept");
    EXPECT_EQ(textOf("cherry_counter"), "7");

    field().restart(knownMines);
    tapCell(11);
    driver.run(2);
    pressBack(); // closes the window that offers to ask a friend for help
    driver.run(5);
    pressWithGoldAtServer(3, "buy_button", 7);
    ASSERT_EQ(windowNames(), "MinerDialog");
    startGame(knownMines, "play_btn_money");
}

TEST_F(MinesweeperGame, PaidGameIsRefundedIfServerResponseIsLost) {
    openMapAs();
    setFreeGameCount(0);
    openLobby();
    world.setServerCondition({world::Condition::Truncated}, "game");
    press("play_btn_money", 6);
    world.setServerCondition({}, "game");
    EXPECT_FALSE(MinesweeperManager::activeGame());
    EXPECT_EQ(myAccount()["user"]["coins"].integer(), 181);
    Connection::syncPlayerData();
    driver.run(1);
    EXPECT_EQ(myAccount()["user"]["coins"].integer(), 200);
    EXPECT_EQ(Main::player.coins(), 200);
}

TEST_F(MinesweeperGame, OfflineResultIsSentOnceAfterReconnecting) {
    startGameWithKnownMines();
    driver.setNetwork(rt::NetworkAccess::Off);
    driver.run(12);
    openSafeCells(knownMines);
    driver.run(12);
    ASSERT_EQ(windowNames(), "MinerWinGame");
    EXPECT_EQ(sentCommandCount("end_miner_game"), 0);
    pressBack();
    driver.run(2);
    press("close_button");
    driver.setNetwork(rt::NetworkAccess::Loopback);
    driver.run(15);
    press("mines_btn", 3);
    EXPECT_EQ(sentResultText(), "status=1 stars=2600 type=1 miner_type=big ");
    EXPECT_EQ(textOf("you_star_counter"), "2600");
    press("close_button");
    press("mines_btn", 3);
    EXPECT_EQ(sentCommandCount("end_miner_game"), 1);
}

TEST_F(MinesweeperGame, FriendsCanSavePlayerOnlyFromTheFirstMine) {
    openMapAs();
    setFreeGameCount(1);
    openLobby();
    startGame(knownMines);
    tapCell(11);
    driver.run(2);
    ASSERT_EQ(windowNames(), "MinerHelpDialog");
    driver.fakeDevice.socialNetwork->presetResults.set("showRequestDialog", "cancel");
    press("ask_button");
    driver.fakeDevice.socialNetwork->presetResults.remove("showRequestDialog");
    press("ask_button");
    EXPECT_EQ(world.lastRequest("addLock").commandParameters["request_id"].integer(), 1012);
    EXPECT_EQ(MinerManager::friendsToAsk().size(), 2);

    tapCell(35);
    driver.run(5);
    ASSERT_EQ(windowNames(), "MinerCherryExplode");
    EXPECT_EQ(sentResultText(), "status=0 stars=0 type=1 miner_type=big request=1 ");
    const std::string countdown = textOf("desc_txt");
    driver.run(1);
    EXPECT_NE(textOf("desc_txt"), countdown);
    press("buy_button");
    EXPECT_EQ(textOf("panelSeeds/tfTime"), "181");
    EXPECT_EQ(MinerManager::freeGames, 0);

    field().restart(knownMines);
    tapCell(11);
    driver.run(2);
    pressBack();
    driver.run(5);
    press("tomap_button", 6);
    EXPECT_EQ(sentResultText(), "status=0 stars=0 type=1 miner_type=big ");
    expectMapReacts();
}

TEST_F(MinesweeperGame, WinDuringQuitDialogIsSentToServerOnce) {
    startGameWithKnownMines();
    field().restart({56, 57, 58, 59, 60, 61, 62, 63});
    driver.pressKey("back");
    tapCell(0);
    driver.run(1.5);
    ASSERT_TRUE(field().isWin());
    press("btnCancel", 9);
    EXPECT_EQ(sentCommandCount("end_miner_game"), 1);
    EXPECT_EQ(sentResultText(), "status=1 stars=2600 type=1 miner_type=big ");
    EXPECT_EQ(windowNames(), "MinerWinGame");
}

TEST_F(MinesweeperGame, PlayerCanStillWinAfterTouchingAMine) {
    const std::vector<int> mines{0, 2, 4, 6, 16, 59, 62, 63};
    world.serverSettings().set("miner_debug_user", player.id);
    startGameWithKnownMines();
    EXPECT_TRUE(MinesweeperManager::marksMines);
    field().restart(mines);
    openSafeCells(mines, 61);
    driver.run(3);
    ASSERT_EQ(field().countToOpenBomb(), 2);
    tapCell(62);
    driver.run(2);
    EXPECT_EQ(windowNames(), "");
    driver.run(7);
    EXPECT_EQ(windowNames(), "MinerWinGame");
}

// -- games with random input

namespace {

struct RandomMinesweeperGames : MinesweeperGame, testing::WithParamInterface<int> {
    rt::Random random{std::uint64_t(GetParam())};

    void tryToPress(const std::string& button) {
        if (canPress(button)) driver.press(button);
    }
    void changeServerCondition() {
        using Condition = world::Condition;
        constexpr Condition::Kind kinds[] = {Condition::Up,   Condition::Up,        Condition::Late,           Condition::Late,
                                             Condition::Down, Condition::Truncated, Condition::InvalidResponse};
        world.setServerCondition({kinds[random.integerBelow(std::size(kinds))], 0.05}, "game");
    }
    void tapField(bool safely) {
        const int place = random.integerBelow(64);
        if (!safely || !field().cellAt({double(place % 8), double(place / 8)}).isBomb())
            tryToPress(fmt::format("cell{}{}", place % 8, place / 8));
    }
    void playRandomAction() {
        constexpr const char* onPanel[] = {"pick",       "locust",     "plus1",     "cat",
                                           "btn_accept", "btn_accept", "rules_btn", "btnSettings"};
        constexpr const char* answers[] = {"boosterAcceptBtnPortr",
                                           "boosterAcceptBtnLands",
                                           "boosterDeclineBtnPortr",
                                           "buy_button",
                                           "play_btn",
                                           "play_button",
                                           "ask_button",
                                           "btnCancel",
                                           "btnContinue",
                                           "btnExit",
                                           "tomap_button",
                                           "close_button"};
        const int deed = random.integerBelow(100);
        if (deed < 35) return tapField(deed > 3);
        if (deed < 50) return tryToPress(onPanel[random.integerBelow(std::size(onPanel))]);
        if (deed < 53) return driver.pressKey("back");
        if (deed < 55) return driver.resize(Dim::pixelHeight, Dim::pixelWidth);
        if (deed < 60) return changeServerCondition();
        for (int tries = 0; tries < 4; ++tries) tryToPress(answers[random.integerBelow(std::size(answers))]);
    }
    void returnToMap() {
        world.setServerCondition({}, "game");
        for (int tries = 0; tries < 30 && !MinerDialog::isShown(); ++tries) {
            if (Display::isMap() && windowNames().empty()) driver.run(4); // after a game, the MinerDialog opens with a delay
            if (MinerDialog::isShown() || (Display::isMap() && windowNames().empty())) break;
            canPress("btnCancel") ? driver.press("btnCancel") : driver.pressKey("back");
            driver.run(2);
        }
        ASSERT_TRUE(Display::isMap());
        if (MinerDialog::isShown()) press("close_button", 1);
    }
};

} // namespace

// The environment variable MINE_GAMES sets how many games are played with each random seed.
TEST_P(RandomMinesweeperGames, ResultIsSentToServerAtMostOnce) {
    const char* const wanted = std::getenv("MINE_GAMES");
    driver.options.seed = std::uint64_t(GetParam());
    driver.options.width = 360, driver.options.height = 640;
    openMapAs({.network = GetParam() % 3 ? "fbm" : "vkm", .level = 12, .gold = 1'000'000, .invitableFriends = 40});
    rt::setErrorHandler([](const std::string& where, const std::string& what) { ADD_FAILURE() << where << ": " << what; });
    openLobby();
    for (int visit = 0; visit < (wanted ? std::atoi(wanted) : 2) && !HasFailure(); ++visit) {
        SCOPED_TRACE(testing::Message() << "game " << visit);
        world.forgetRequests();
        if (visit > 0) press("mines_btn");
        driver.press(std::array{"newbee_diff", "amateur_diff", "master_diff"}[std::size_t(random.integerBelow(3))]);
        press(canPress("play_btn") ? "play_btn" : "play_btn_money", 5);
        ASSERT_TRUE(MinesweeperManager::activeGame());
        for (int deeds = 20 + random.integerBelow(120); deeds > 0 && MinesweeperManager::activeGame(); --deeds) {
            playRandomAction();
            driver.run(random.integerBelow(25) / 60.0);
        }
        ASSERT_NO_FATAL_FAILURE(returnToMap());
        EXPECT_FALSE(MinesweeperManager::activeGame() || MinesweeperBoosterManager::activeBooster());
        for (int reports = 0; const world::Request& request : world.requests("game")) {
            reports = request.name == "start_miner_game" ? 0 : reports + (request.name == "end_miner_game");
            EXPECT_LE(reports, 1) << "each game should be reported at most once; requests: " << world.requestNames("game");
        }
        expectMapReacts();
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomMinesweeperGames, testing::Range(1, 5));
