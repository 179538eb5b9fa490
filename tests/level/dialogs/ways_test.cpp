#include "level/dialogs/LevelDialogTest.h"

#include "assets/Res.h"
#include "base/SharedManager.h"
#include "data/LocationList.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "data/Userlevels.h"
#include "level/balls/creatures/CherryBombBall.h"
#include "level/dialogs/BeatFriendOnLevelDialog.h"
#include "level/dialogs/BeatFriendOnMapDialog.h"
#include "level/dialogs/BoosterUnlockedDialog.h"
#include "level/dialogs/EpisodeCompletedDialog.h"
#include "level/dialogs/HelpJammedFriend.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "level/dialogs/LevelFailedLastChanceDialog.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/NoMoreLivesDialog.h"
#include "level/dialogs/PackLevelFailedLastChanceDialog.h"
#include "level/dialogs/QuitLevelDialog.h"
#include "level/dialogs/QuitLevelWithAmuletDialog.h"
#include "level/dialogs/RetryLevelDialog.h"
#include "level/dialogs/StartLevelOnTime.h"
#include "level/dialogs/boss/BossIntroDialog.h"
#include "level/dialogs/boss/BossLevelCompletedResultsDialog.h"
#include "level/dialogs/boss/BossLevelFailedLastChanceDialog.h"
#include "level/dialogs/boss/BossLooseDialog.h"
#include "level/dialogs/boss/NoMoreCombinationsBossDialog.h"
#include "level/dialogs/boss/SelectBossDamage.h"
#include "level/hud/GamePanel.h"
#include "minesweeper/MinerManager.h"
#include "notices/PopupFbConnection.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "server/PlayerSave.h"
#include "shop/BuySeedsPopup.h"
#include "shop/PurchaseProofPopUp.h"
#include "shop/ShopDialogMobile.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "social/networks/FacebookModule.h"
#include "toolkit/Root3d.h"
#include "toolkit/buttons/ButtonWithPrice.h"
#include "toolkit/windows/NotificationToaster.h"
#include "world/Modules.h"
#include "world/Shop.h"

using namespace hollyfen;

namespace {

using LastChance = LevelFailedLastChanceDialog;
using Reports = std::vector<std::string>;

struct LevelDialogs : LevelDialogTest {
    int level = 0;
    std::string type;

    // Replaces level `number` with a short level of the given type. The player can win this level only if `winnable` is true.
    void replaceLevel(int number, const char* levelType, bool winnable = false) {
        level = number, type = levelType;
        rt::Value record = Game::getLevelById(number);
        record.clear();
        for (const rt::Value plain = levelRecord(fieldBeforeTomatoMatch); const auto& [key, value] : plain.members())
            record.set(key, value);
        record.set("type", type);
        record.set("moveLimit", winnable ? 30 : 1);
        record.set("timeLimit", winnable ? 60 : 16);
        record.set("questRequirements", rt::Value::record({{"4", winnable ? 3 : 999}}));
    }
    bool isBoss() const { return type == Game::ON_BOSS; }
    void enterLevel() {
        driver.run(1);
        driver.press(std::to_string(level));
        isBoss() ? press<BossIntroDialog>("btnPlay") : press<LevelInfoDialog>("btnPlay");
        startLevel();
    }
    void startLevel() {
        if (isBoss()) press<SelectBossDamage>("damag0");
        waitForLevel();
        if (type != Game::ON_TIME) return;
        press<StartLevelOnTime>("btnStart");
        waitUntil([] { return !StartLevelOnTime::existingInstance(); }, "the start of the countdown");
    }
    void playToTheEnd() {
        for (int step = 0; step < 400 && !levelPlayer.hasEnded(); ++step) {
            if (levelPlayer.isOpen() && !MegaHarvest::isActive()) levelPlayer.makeGoodMove();
            driver.run(0.5);
        }
    }
    void pressInLastChanceDialog(const char* button) {
        isBoss() ? press<BossLevelFailedLastChanceDialog>(button) : press<LastChance>(button);
    }
    void pressInRetryDialog(const char* button) { isBoss() ? press<BossLooseDialog>(button) : press<RetryLevelDialog>(button); }
    void quitLevel() {
        driver.run(1);
        driver.pressKey("back");
        press<QuitLevelDialog>("btnCancel");
    }
    static void setLives(int lives) {
        const rt::Value save = Connection::load();
        save["user"].set("life", lives);
        Connection::save(save);
        Map::updateLivesFromSave();
    }
    // Reloads the shop's catalogue and changes the item `id`: sets its `member` to `value`, or removes the item if there is no
    // `value`.
    static void changeShopItem(int id, const char* member, const rt::Value& value = {}) {
        rt::Value items = rt::Value::list();
        for (const rt::Value all = *rt::json::parse(Res::boosters); auto [key, item] : all.members()) {
            const bool meant = item["id"].integer() == id;
            if (meant) item.set(member, value);
            if (!meant || value.exists()) items.push(item);
        }
        ShopListItems::getInstance().initList(items);
    }
    std::string resultText(int code) const { return fmt::format("{} {}", level, code); }
};

struct DialogsOfEachLevelType : LevelDialogs, testing::WithParamInterface<const char*> {};
struct FriendHelpRequest : LevelDialogs, testing::WithParamInterface<const char*> {};

} // namespace

TEST_P(DialogsOfEachLevelType, LostLevelCanBeContinuedOrRetried) {
    startAsGuest(13, 500);
    replaceLevel(12, GetParam());
    goToMap();
    enterLevel();
    EXPECT_EQ(Main::player.life, 4);

    // The player runs out of moves or time, buys more in the last-chance dialog, and continues the level.
    playToTheEnd();
    const auto first = levelPlayer.level().gameState;
    const int score = first->score;
    pressInLastChanceDialog("buy_button");
    waitUntil([this] { return levelPlayer.isOpen() && !Dialog::hasAnyDialog(); }, "the level to continue");
    EXPECT_EQ(levelPlayer.level().gameState, first);
    EXPECT_EQ(first->score, score);
    EXPECT_GE(type == Game::ON_TIME ? first->timeLeft() : first->movesLeft(), 5);
    EXPECT_EQ(Main::player.coins(), 500 - (type == Game::ON_TIME ? 19 : 29));
    EXPECT_EQ(reportedResults, Reports());

    // The player closes the last-chance dialog and loses the level. The next attempt costs a life.
    playToTheEnd();
    const int loss = levelPlayer.level().outcome();
    pressInLastChanceDialog("close_button");
    pressInRetryDialog("ok_button");
    replaceLevel(12, GetParam(), true);
    startLevel();
    EXPECT_EQ(reportedResults, Reports{resultText(loss)});
    EXPECT_EQ(Main::player.life, 3);

    // The player quits the level, has no lives left, buys lives, and starts the level again.
    setLives(0);
    quitLevel();
    pressInRetryDialog("ok_button");
    press<NoMoreLivesDialog>("buy_button");
    if (!isBoss()) press<LevelInfoDialog>("btnPlay");
    startLevel();
    EXPECT_EQ(reportedResults, (Reports{resultText(loss), resultText(BubbleMain::END_GAME_SURRENDER)}));
    EXPECT_EQ(Main::player.life, 4);

    // The player returns to the map, enters the level again and wins.
    quitLevel();
    pressInRetryDialog("close_button");
    waitForMap();
    enterLevel();
    playToTheEnd();
    isBoss() ? press<BossLevelCompletedResultsDialog>("close_button") : press<LevelCompletedResultsDialog>("close_button");
    driver.run(3);
    ASSERT_EQ(reportedResults.size(), 4u);
    EXPECT_EQ(reportedResults.back(), resultText(BubbleMain::END_GAME_WIN));
    EXPECT_FALSE(LevelLoadingPanel::shownWithoutCook) << "the loading panel must be closed";
}

INSTANTIATE_TEST_SUITE_P(Types, DialogsOfEachLevelType, testing::Values(Game::ON_QUEST, Game::ON_TIME, Game::ON_BOSS));

TEST_F(LevelDialogs, ExtraTimeItemAddsFifteenSecondsWhenTimeHasRunOut) {
    startAsGuest(13);
    UserBoosters::addBooster(ShopListItems::ADD_TIME, 1);
    replaceLevel(12, Game::ON_TIME);
    goToMap();
    enterLevel();
    EXPECT_EQ(levelPlayer.level().gameState->timeLeft(), 16) << "the countdown must not have started yet";
    waitForWindow<LastChance>();
    EXPECT_TRUE(showsText("TIME’S UP") && showsText("CONTINUE") && !showsText("You have"));
    driver.press("use_button");
    driver.run(0.2);
    EXPECT_EQ(levelPlayer.level().gameState->timeLeft(), 15);
    driver.run(4);
    EXPECT_LE(levelPlayer.level().gameState->timeLeft(), 12);
    EXPECT_FALSE(RetryLevelDialog::existingInstance());
    EXPECT_EQ(UserBoosters::getCountById(ShopListItems::ADD_TIME), 0);
}

TEST_F(LevelDialogs, AskFriendButtonIsDisabledWhileAnItemIsBeingUsed) {
    startLoggedIn({.level = 12});
    UserBoosters::addBooster(ShopListItems::FIVE_MOVES, 1);
    replaceLevel(12, Game::ON_QUEST);
    goToMap();
    enterLevel();
    playToTheEnd();
    waitForWindow<LastChance>();
    EXPECT_NO_THROW(driver.touchPoint("ask_button"));
    world.setServerCondition({world::Condition::Late, 5}, "game");
    driver.press("use_button");
    driver.run(4);
    EXPECT_TRUE(LevelLoadingPanel::isSpinnerKeptVisible());
    EXPECT_THROW(driver.touchPoint("ask_button"), drive::ActionError);
    driver.run(4);
    EXPECT_FALSE(LevelLoadingPanel::shownWithoutCook);
    EXPECT_EQ(levelPlayer.level().gameState->movesLeft(), 5);
}

TEST_F(LevelDialogs, ExtraMovesFromFriendAfterLossAreKeptForRetry) {
    startLoggedIn({.level = 12});
    replaceLevel(12, Game::ON_QUEST);
    goToMap();
    enterLevel();
    playToTheEnd();
    waitForWindow<LastChance>();
    world.setCommandAnswer("load_jammed_friends", R"({"friends_jammed": [], "help_jammed_level": "100003"})");
    // When the game returns from the background, it asks the server whether a friend has helped the player.
    driver.sendToBackground();
    driver.bringToForeground();
    driver.run(6);
    EXPECT_FALSE(HelpJammedFriend::existingInstance());
    driver.press("close_button");
    pressInRetryDialog("ok_button");
    startLevel();
    press<HelpJammedFriend>("btn_ok");
    driver.run(2);
    EXPECT_EQ(levelPlayer.level().gameState->movesLeft(), 1 + 3);
}

TEST_F(LevelDialogs, ExtraTimeFromFriendIsAddedAfterQuitDialogCloses) {
    startLoggedIn({.level = 12});
    replaceLevel(12, Game::ON_TIME);
    goToMap();
    enterLevel();
    for (const char* const answer : {"btnContinue", "btnCancel"}) {
        driver.sendToBackground();
        driver.bringToForeground();
        waitForWindow<QuitLevelDialog>();
        Main::player.haveHelpOnJammedLevel = "100003";
        levelPlayer.level().checkJammed();
        driver.run(1);
        driver.press(answer);
        if (answer == std::string("btnContinue")) press<HelpJammedFriend>("btn_ok");
        driver.run(2);
    }
    EXPECT_EQ(levelPlayer.level().gameState->timeLimit, 16 + 15);
    waitForWindow<RetryLevelDialog>();
    EXPECT_EQ(Main::player.haveHelpOnJammedLevel, "100003") << "the friend's help must be kept for the next attempt";
}

TEST_F(LevelDialogs, LevelContinuesIfFriendGivesMovesDuringLastMove) {
    startLoggedIn({.level = 12});
    replaceLevel(12, Game::ON_QUEST);
    goToMap();
    enterLevel();
    Main::player.haveHelpOnJammedLevel = "100003";
    levelPlayer.level().checkJammed();
    levelPlayer.makeGoodMove();
    press<HelpJammedFriend>("btn_ok");
    driver.run(3);
    EXPECT_EQ(levelPlayer.level().gameState->movesLeft(), 3);
    EXPECT_TRUE(levelPlayer.isOpen());
}

TEST_F(LevelDialogs, LevelStaysPausedUntilTheQuitDialogIsAnswered) {
    startAsGuest(13);
    replaceLevel(12, Game::ON_TIME);
    goToMap();
    enterLevel();
    while (levelPlayer.level().gameState->timeLeft() > 1) driver.run(0.1);
    driver.run(0.7);
    driver.sendToBackground();
    driver.bringToForeground();
    driver.run(0.1);
    levelPlayer.tap(3, 3);
    waitForWindow<QuitLevelDialog>();
    EXPECT_FALSE(levelPlayer.hasEnded()) << "the last-chance dialog must not open behind the quit dialog";
    driver.press("btnContinue");
    waitForWindow<LastChance>();
}

TEST_F(LevelDialogs, QuittingAfterMeetingTargetsCountsAsAWin) {
    startAsGuest(13);
    replaceLevel(13, Game::ON_TIME, true);
    goToMap();
    enterLevel();
    for (int step = 0; step < 100 && !(levelTargets().checkTargets() && levelPlayer.isOpen()); ++step) {
        if (levelPlayer.isOpen()) levelPlayer.makeGoodMove();
        driver.run(0.5);
    }
    const int score = levelPlayer.level().gameState->score;
    // When the game returns from the background, it opens the quit dialog.
    driver.sendToBackground();
    driver.bringToForeground();
    waitForWindow<QuitLevelDialog>();
    EXPECT_TRUE(showsText("You have won!") && !showsText("lose a life"));
    driver.press("btnCancel");
    press<LevelCompletedResultsDialog>("close_button");
    driver.run(3);
    EXPECT_EQ(reportedResults, Reports{resultText(BubbleMain::END_GAME_WIN)});
    EXPECT_EQ(Userlevels::getLevelById(13)["score"].integer(), score);
    EXPECT_EQ(Main::player.level(), 14);
    EXPECT_EQ(Main::player.life, 5);
}

TEST_F(LevelDialogs, QuittingIsReportedToServerBeforeNextAttempt) {
    rt::Value analytics = world.serverSettings()["analytics"];
    analytics.set("collector", world.url("/collect/events/"));
    analytics.set("api_key", "0123456789abcdef0123456789abcdef");
    startLoggedIn({.level = 7});
    replaceLevel(7, Game::ON_QUEST, true);
    goToMap();
    enterLevel();
    EXPECT_TRUE(GamePanel::friendScores.isList());
    world.forgetRequests();
    quitLevel();
    waitForWindow<RetryLevelDialog>();
    EXPECT_TRUE(std::ranges::any_of(world.requests("events"), [](const world::Request& event) {
        return event.query["st1"] == "levelexit" && event.query["n"] == "7";
    }));
    pressInRetryDialog("ok_button");
    startLevel();
    const std::string heard = world.requestNames("game");
    EXPECT_NE(heard.find("new_game", heard.find("end_game")), std::string::npos) << heard;
    EXPECT_EQ(world.lastRequest("end_game").commandParameters["success"].integer(), BubbleMain::END_GAME_SURRENDER);
}

TEST_F(LevelDialogs, DoubleTapInLastChanceDialogBuysMovesOnlyOnce) {
    startLoggedIn({.level = 12, .gold = 100});
    replaceLevel(12, Game::ON_QUEST);
    goToMap();
    enterLevel();
    playToTheEnd();
    const auto face = [](LastChance& window) {
        const rt::Sprite& avatar = window.getChild<Container>("rightPanel").getChild<rt::Sprite>("avatar");
        return dynamic_cast<rt::Picture&>(*avatar.childList().back()).texture();
    };
    LastChance& window = waitForWindow<LastChance>();
    const auto before = face(window);
    driver.resize(1920, 1080);
    driver.run(1);
    EXPECT_GT(window.getChild("rightPanel").x(), 1000) << "in landscape, the friend panel must be at the side";
    EXPECT_EQ(face(window), before);

    world.setCommandAnswer("buy_booster", R"({"buy_status": "error"})");
    driver.press("buy_button");
    driver.run(1);
    EXPECT_FALSE(LevelLoadingPanel::shownWithoutCook) << "the dialog must stay usable after a failed purchase";
    world.setResponse("buy_booster");

    const rt::Point buy = driver.touchPoint("buy_button");
    driver.tap(buy);
    driver.tap(buy);
    driver.run(2);
    EXPECT_EQ(myAccount()["user"]["coins"].integer(), 100 - 29);
    EXPECT_EQ(levelPlayer.level().gameState->movesLeft(), 5);
}

TEST_F(LevelDialogs, GuestCanOpenTheLoginDialogAfterALoss) {
    startAsGuest(13);
    goToMap();
    for (const char* const kind : {Game::ON_QUEST, Game::ON_BOSS}) {
        replaceLevel(12, kind, true);
        enterLevel();
        quitLevel();
        if (isBoss())
            waitForWindow<BossLooseDialog>();
        else
            press<RetryLevelDialog>("btnInvite");
        driver.run(1);
        driver.press("btnFbConnect");
        press<PopupFbConnection>("close_button");
        EXPECT_TRUE(Display::isMap()) << kind;
        driver.run(2);
    }
}

TEST_F(LevelDialogs, GameAcceptsInputAgainAfterALoginTimeout) {
    startAsGuest(13);
    // The player has logged in before, so the connect button starts the login without showing another dialog first.
    SharedManager::setSetting(SharedManager::KEY_COOKIES, "fb_login", true);
    driver.fakeDevice.socialNetwork->presetResults.set("login", "silent");
    replaceLevel(12, Game::ON_QUEST, true);
    goToMap();
    for (const bool lost : {true, false}) {
        SCOPED_TRACE(lost ? "after a lost level" : "before a level");
        if (lost) {
            enterLevel();
            quitLevel();
            waitForWindow<RetryLevelDialog>();
        } else {
            driver.press("12");
            waitForWindow<LevelInfoDialog>();
        }
        driver.run(1);
        driver.press("btnFbConnect");
        EXPECT_FALSE(Root3d::instance->isTouchable());
        driver.run(7);
        EXPECT_TRUE(Root3d::instance->isTouchable());
        EXPECT_FALSE(LevelLoadingPanel::shownWithoutCook);
    }
    world::openFacebookSession(world);
    driver.fakeDevice.socialNetwork->dispatch(FacebookModule::LOGGED_IN); // the login succeeds after the timeout
    driver.run(3);
    EXPECT_TRUE(PellSocApi::isFb());
}

TEST_F(LevelDialogs, LastChanceDialogStaysOpenWhenALocationIsUnlocked) {
    startLoggedIn({.level = 15});
    replaceLevel(15, Game::ON_QUEST);
    goToMap();
    enterLevel();
    playToTheEnd();
    waitForWindow<LastChance>();
    Userlevels::saveLevelRecord(15, 100);
    LocationList::setOpenLocationTimer(2);
    LocationList::checkStartOpenLocationTimer();
    driver.run(4);
    EXPECT_TRUE(LastChance::isOnScreen());
    EXPECT_EQ(reportedResults, Reports());
}

TEST_F(LevelDialogs, ResultsDialogStillAppearsWhenALocationIsUnlocked) {
    startAsGuest(15);
    replaceLevel(12, Game::ON_QUEST, true);
    goToMap();
    enterLevel();
    playToTheEnd();
    waitUntil([] { return Display::isMap(); }, "the map");
    // Open another dialog first, so that the dialog with the results of the level has to wait.
    NoMoreLivesDialog::getInstance().show();
    waitForWindow<NoMoreLivesDialog>();
    Userlevels::saveLevelRecord(15, 100);
    LocationList::setOpenLocationTimer(1);
    LocationList::checkStartOpenLocationTimer();
    driver.run(3);
    press<NoMoreLivesDialog>("close_button");
    press<LevelCompletedResultsDialog>("close_button");
    driver.run(3);
    EXPECT_EQ(reportedResults, Reports{resultText(BubbleMain::END_GAME_WIN)});
}

TEST_F(LevelDialogs, LateHelpFromFriendDoesNotContinueALostLevel) {
    startLoggedIn({.level = 12});
    replaceLevel(12, Game::ON_QUEST);
    goToMap();
    world.setCommandAnswer("v_help", R"({"v_help": [12]})");
    enterLevel();
    playToTheEnd();
    press<LastChance>("ask_button");
    waitUntil([this] { return levelPlayer.isOpen() && !Dialog::hasAnyDialog(); }, "the friend's help");
    EXPECT_EQ(levelPlayer.level().gameState->movesLeft(), LastChance::MOVES_ON_ASK);
    playToTheEnd();
    EXPECT_FALSE(waitForWindow<LastChance>().getChild("rightPanel").isVisible())
        << "the player can ask a friend for help only once per attempt";
    driver.press("close_button");
    pressInRetryDialog("ok_button");
    startLevel();

    world.setCommandAnswer("v_help", "{}");
    playToTheEnd();
    press<LastChance>("ask_button");
    driver.run(1);
    driver.press("close_button");
    Connection::parseResponse(*rt::json::parse(R"({"v_help": [12]})"));
    waitForWindow<RetryLevelDialog>();
    EXPECT_TRUE(levelPlayer.hasEnded());
}

TEST_F(LevelDialogs, MovesFromFriendsAreAddedToBoughtMoves) {
    startLoggedIn({.level = 12, .gold = 100});
    replaceLevel(12, Game::ON_QUEST);
    world.setCommandAnswer("v_help", R"({"v_help": [12]})");
    goToMap();
    enterLevel();
    for (const bool sold : {false, true}) {
        sold ? world.setResponse("buy_booster") : world.setCommandAnswer("buy_booster", R"({"buy_status": "error"})");
        playToTheEnd();
        waitForWindow<LastChance>();
        const rt::Point ask = driver.touchPoint("ask_button"), buy = driver.touchPoint("buy_button");
        world.setServerCondition({world::Condition::Late, 1}, "game");
        driver.tap(ask);
        driver.run(0.2);
        driver.tap(buy);
        waitUntil([this] { return levelPlayer.isOpen() && !Dialog::hasAnyDialog(); }, "the level to continue");
        world.setServerCondition({}, "game");
        EXPECT_EQ(levelPlayer.level().gameState->movesLeft(), LastChance::MOVES_ON_ASK + 5 * sold);
        if (sold) break;
        playToTheEnd();
        pressInLastChanceDialog("close_button");
        pressInRetryDialog("ok_button");
        startLevel();
    }
}

TEST_F(LevelDialogs, PlayerCanAskFriendForHelpAfterAllowingFacebookPosts) {
    startLoggedIn({.level = 12});
    replaceLevel(12, Game::ON_QUEST);
    goToMap();
    enterLevel();
    world.serverData("facebook")["permissions"].remove("publish_actions");
    playToTheEnd();
    EXPECT_FALSE(waitForWindow<LastChance>().getChild("rightPanel").isVisible());
    driver.press("allow_button");
    driver.run(1);
    EXPECT_THROW(driver.touchPoint("allow_button"), drive::ActionError);
    EXPECT_NO_THROW(driver.touchPoint("ask_button"));
}

TEST_P(FriendHelpRequest, DoubleTapSendsOnlyOneMessage) {
    const std::string network = GetParam();
    startLoggedIn({.network = network, .level = 12});
    replaceLevel(12, Game::ON_QUEST);
    goToMap();
    world.setCommandAnswer("v_help", R"({"v_help": [12]})");
    enterLevel();
    playToTheEnd();
    ASSERT_EQ(waitForWindow<LastChance>().getChild("rightPanel").isVisible(), network != "vkm");
    if (network == "vkm") return;
    driver.setNetwork(rt::NetworkAccess::Off);
    driver.run(12);
    driver.press("ask_button");
    driver.run(0.5);
    EXPECT_TRUE(showsText("No network connection") && LastChance::isOnScreen());
    driver.setNetwork(rt::NetworkAccess::Loopback);
    driver.run(12);
    world.forgetRequests();
    const rt::Point ask = driver.touchPoint("ask_button");
    driver.tap(ask);
    driver.tap(ask);
    driver.run(3);
    EXPECT_EQ(world.requestNames(network.substr(0, 2)), network == "okm" ? "messages.send" : "messages.post");
    EXPECT_EQ(levelPlayer.level().gameState->movesLeft(), LastChance::MOVES_ON_ASK);
}

INSTANTIATE_TEST_SUITE_P(Networks, FriendHelpRequest, testing::Values("okm", "mmm", "vkm"));

TEST_F(LevelDialogs, DialogsOpenInFixedOrderAfterAWin) {
    startLoggedIn({.level = 15});
    replaceLevel(15, Game::ON_QUEST, true);
    world.setCommandAnswer("level_top", R"({"new_game": {"id": 15, "top": [{"user_id": "100001", "score": 10}]}})");
    FriendsManager::instance().appFriends().front()->level = 15;
    changeShopItem(ShopListItems::AMULET_OF_LIFE, "need", 16);
    goToMap();
    enterLevel();
    playToTheEnd();
    waitUntil([] { return LevelCompletedResultsDialog::isOnScreen(); }, "the results dialog");
    BoosterUnlockedDialog::showAdLinkGift(rt::Value("no list"));
    press<LevelCompletedResultsDialog>("close_button"); // closes the dialog before all stars are visible
    EXPECT_FALSE(waitForWindow<BeatFriendOnLevelDialog>().getChild("looser_frame_2").isVisible())
        << "the frame for a third player must be hidden, because there are only two players";
    driver.resize(1920, 1080);
    driver.run(1);
    press<BeatFriendOnLevelDialog>("close_button");
    press<BoosterUnlockedDialog>("close_button");
    waitForWindow<EpisodeCompletedDialog>();
    driver.run(0.5);
    const std::size_t actions = world.requests("fb").size();
    driver.resize(1080, 1920);
    driver.run(1);
    EXPECT_EQ(world.requests("fb").size(), actions) << "rotating the screen must not report to Facebook again";
    press<EpisodeCompletedDialog>("close_button");
    press<BeatFriendOnMapDialog>("close_button");
    EXPECT_EQ(reportedResults, Reports{"15 0"});
}

TEST_F(LevelDialogs, LoginButtonsAreHiddenWhenLoginIsUnavailable) {
    driver.fakeDevice.socialNetwork->isSupported = false;
    startAsGuest(16);
    replaceLevel(16, Game::ON_QUEST, true);
    goToMap();
    driver.press("16");
    LevelInfoDialog& info = waitForWindow<LevelInfoDialog>();
    EXPECT_FALSE(showsText("INVITE") || showsText("CONNECT"));
    EXPECT_NEAR(info.getChild("btnPlay").boundsIn(rt::stage()).centre().x, 540, 3);
    driver.press("btnPlay");
    startLevel();
    playToTheEnd();
    press<LevelCompletedResultsDialog>("btnContinue");
    waitForWindow<BoosterUnlockedDialog>();
    EXPECT_TRUE(showsText("NEW AMULET!") && showsText("CONTINUE"));
}

TEST_F(LevelDialogs, ReplayingALevelAnnouncesNoNewBooster) {
    startAsGuest(30);
    replaceLevel(16, Game::ON_QUEST, true);
    goToMap();
    enterLevel();
    playToTheEnd();
    press<LevelCompletedResultsDialog>("close_button");
    driver.run(5);
    EXPECT_FALSE(BoosterUnlockedDialog::isOpen());
}

TEST_F(LevelDialogs, GuestGetsAMagicWandForWinningLevelTwo) {
    startAsGuest(2);
    for (const int level : {1, 2, 2}) { // the second win of level 2 must not give another magic wand
        Connection::endGame(level, 150, 0);
        EXPECT_EQ(std::max(0, UserBoosters::getCountById(ShopListItems::BOOST_PICK)), level - 1);
    }
}

TEST_F(LevelDialogs, SkippingResultsDialogStillAnnouncesNewBooster) {
    startAsGuest(16);
    replaceLevel(16, Game::ON_QUEST, true);
    goToMap();
    enterLevel();
    playToTheEnd();
    waitUntil([] { return LevelCompletedResultsDialog::isOnScreen(); }, "the results dialog");
    driver.pressKey("back");
    ASSERT_TRUE(LevelCompletedResultsDialog::existingInstance()->isSlidingOut());
    waitForWindow<BoosterUnlockedDialog>();
    EXPECT_EQ(reportedResults, Reports{"16 0"});
}

// The player has 0 lives when they get the item that gives unlimited lives.
TEST_F(LevelDialogs, PlayerWithUnlimitedLivesCanAlwaysRetry) {
    startLoggedIn({.level = 13});
    // The game offers the mini-game to players who have no lives. Players with unlimited lives must not get this offer.
    MinerManager::setEnabled(true);
    replaceLevel(12, Game::ON_QUEST);
    goToMap();
    for (const int item : {ShopListItems::VIP_SUBSCRIPTION, ShopListItems::AMULET_FROZEN_HEART}) {
        myAccount()["user"].set("life", 0);
        myAccount()["user_boosters"].clear();
        world::giveItem(myAccount(), item, 1);
        Connection::parseResponse(PlayerSave::selectMembers(myAccount(), {"user", "user_boosters"}));
        enterLevel();
        for (const char* const next : {"ok_button", "close_button"}) {
            driver.pressKey("back");
            press<QuitLevelWithAmuletDialog>("exit_button");
            pressInRetryDialog(next);
            if (next == std::string("ok_button")) startLevel();
        }
        waitForMap();
        driver.run(2);
        EXPECT_FALSE(Dialog::hasAnyDialog()) << driver.visibleTexts();
    }
}

TEST_F(LevelDialogs, DecliningToBuyLivesReturnsToTheMap) {
    startAsGuest(13);
    replaceLevel(12, Game::ON_BOSS);
    goToMap();
    enterLevel();
    setLives(0);
    quitLevel();
    pressInRetryDialog("ok_button");
    waitForWindow<NoMoreLivesDialog>();
    setLives(1); // the player gets a new life while the dialog is open
    driver.press("close_button");
    driver.run(3);
    enterLevel();
}

TEST_F(LevelDialogs, AskingFriendsForALifeReturnsToTheMap) {
    startLoggedIn({.level = 13});
    replaceLevel(12, Game::ON_BOSS);
    goToMap();
    enterLevel();
    myAccount()["user"].set("life", 0);
    setLives(0);
    quitLevel();
    pressInRetryDialog("ok_button");
    press<NoMoreLivesDialog>("ask_button");
    driver.run(4);
    driver.press("friend_100001");
    driver.press("btnSend");
    driver.run(3);
    EXPECT_EQ(world.lastRequest("request_friends").commandParameters["uids"].text(), "100001");
    EXPECT_NO_THROW(driver.press("12"));
}

TEST_F(LevelDialogs, EveryRetryOfABossLevelCostsALife) {
    startAsGuest(13, 100);
    replaceLevel(12, Game::ON_BOSS);
    goToMap();
    enterLevel();
    levelPlayer.level().endGame(BubbleMain::END_GAME_NO_POSSIBLES);
    press<NoMoreCombinationsBossDialog>("retry_button");
    startLevel();
    EXPECT_EQ(Main::player.life, 3);

    levelPlayer.level().endGame(BubbleMain::END_GAME_NO_POSSIBLES);
    press<NoMoreCombinationsBossDialog>("retry_button");
    setLives(0);
    press<SelectBossDamage>("damag2");
    press<NoMoreLivesDialog>("close_button");
    EXPECT_TRUE(Display::isMap());
    EXPECT_EQ(Main::player.coins(), 100) << "the game must not sell extra damage for a level that cannot start";
}

TEST_F(LevelDialogs, ExtraDamageToBossIsBoughtOnlyAfterConfirmation) {
    startAsGuest(13, 10);
    replaceLevel(12, Game::ON_BOSS);
    goToMap();
    driver.press("12");
    press<BossIntroDialog>("btnPlay");
    changeShopItem(ShopListItems::BOSS_DAMAGE_PLUS_1, "id");
    press<SelectBossDamage>("damag1");
    driver.run(1);
    EXPECT_FALSE(PurchaseProofPopUp::existingInstance()) << "an item that is not in the catalogue cannot be bought";
    changeShopItem(ShopListItems::BOSS_DAMAGE_PLUS_1, "price", 9);
    press<SelectBossDamage>("damag2");
    press<PurchaseProofPopUp>("buy_button");
    press<BuySeedsPopup>("close_button");
    driver.run(1);
    press<PurchaseProofPopUp>("close_button");
    driver.run(1);
    press<SelectBossDamage>("damag1");
    press<PurchaseProofPopUp>("buy_button");
    waitForLevel();
    EXPECT_EQ(Game::extraDamageToBoss, 1);
    EXPECT_EQ(Main::player.coins(), 10 - 9);
}

TEST_F(LevelDialogs, BuyingMovesWithoutEnoughGoldOpensTheGoldShop) {
    startAsGuest(13, 5);
    replaceLevel(12, Game::ON_QUEST);
    goToMap();
    enterLevel();
    playToTheEnd();
    press<LastChance>("buy_button");
    press<BuySeedsPopup>("close_button");
    driver.run(1);
    EXPECT_TRUE(levelPlayer.hasEnded());
    Connection::parseResponse(*rt::json::parse(R"({"user": {"coins": 40}})"));
    EXPECT_TRUE(showsText("40"));
    press<LastChance>("buy_button");
    driver.run(2);
    EXPECT_EQ(levelPlayer.level().gameState->movesLeft(), 5);
}

TEST_F(LevelDialogs, RejectedPurchaseOfMovesShowsAMessage) {
    startLoggedIn({.level = 13, .gold = 100});
    replaceLevel(12, Game::ON_QUEST);
    goToMap();
    enterLevel();
    playToTheEnd();
    world.setCommandAnswer("buy_booster", R"({"buy_status": "no_money"})");
    press<LastChance>("buy_button");
    driver.run(1);
    EXPECT_TRUE(showsText("did not go through") && LastChance::isOnScreen());
}

TEST_F(LevelDialogs, AmuletCanBeBoughtOfflineWhenNoLivesAreLeft) {
    world.setServerCondition({world::Condition::Down});
    startAsGuest(17, 300);
    goToMap();
    setLives(0);
    driver.run(5);
    driver.press("17");
    EXPECT_FALSE(waitForWindow<NoMoreLivesDialog>().getChild("life1").isVisible());
    EXPECT_TRUE(NotificationToaster::getInstance().isShown());
    EXPECT_TRUE(showsText("wait until"))
        << "without an internet connection, the dialog must not suggest asking friends for lives";
    driver.run(4);
    driver.resize(1920, 1080);
    driver.run(1);
    EXPECT_FALSE(NotificationToaster::getInstance().isShown());
    driver.press("best_offer_buy_button");
    press<PurchaseProofPopUp>("buy_button");
    driver.run(3);
    EXPECT_FALSE(LevelLoadingPanel::shownWithoutCook || NoMoreLivesDialog::existingInstance());
    EXPECT_TRUE(showsText("8/8"));
}

TEST_F(LevelDialogs, OneHeartIconCanStandForSeveralLives) {
    startAsGuest(17);
    Connection::emulateBuy(ShopListItems::AMULET_OF_LIFE, {}, true);
    goToMap();
    NoMoreLivesDialog::getInstance().show();
    const auto& window = waitForWindow<NoMoreLivesDialog>();
    for (const auto& [lives, hearts] : {std::pair{0, 0}, {1, 1}, {4, 2}, {7, 4}, {8, 5}}) {
        setLives(lives);
        driver.run(1);
        for (int heart = 1; heart <= 5; ++heart)
            EXPECT_EQ(window.getChild("life" + std::to_string(heart)).isVisible(), heart <= hearts) << "lives: " << lives;
    }
}

TEST_F(LevelDialogs, DialogForBuyingLivesShowsCurrentLivesAndPrice) {
    const auto wait = [this](int minutes) {
        rt::app().step(rt::ticks(60 * minutes));
        driver.run(3);
    };
    startAsGuest(13, 300);
    replaceLevel(12, Game::ON_QUEST);
    goToMap();
    for (const bool inLevel : {false, true}) {
        if (inLevel) enterLevel();
        setLives(0);
        ShopDialogMobile::setSales(*rt::json::parse(R"([{"booster_id": 100, "new_price": 9, "date_to": 1800}])"));
        NoMoreLivesDialog::getInstance().show();
        const auto& window = waitForWindow<NoMoreLivesDialog>();
        const auto& refill = window.getChild<ButtonWithPrice>("buy_button");
        EXPECT_EQ(refill.price(), "9");
        EXPECT_FALSE(window.getChild("life1").isVisible());
        wait(50);
        EXPECT_EQ(refill.price(), "29");
        EXPECT_TRUE(window.getChild("life2").isVisible() && !window.getChild("life3").isVisible() && !refill.filter());
        wait(600);
        EXPECT_TRUE(window.getChild("life5").isVisible());
        EXPECT_TRUE(refill.filter()) << "the button must be greyed out";
        press<NoMoreLivesDialog>("close_button");
        driver.run(2);
    }
}

TEST_F(LevelDialogs, ItemsForBossLevelsCostTheDisplayedPrice) {
    startAsGuest(13, 100);
    replaceLevel(12, Game::ON_BOSS);
    const auto sell = [](const char* stock) { ShopDialogMobile::setSales(*rt::json::parse(stock)); };
    const auto wearsSticker = [this] { return driver.objectTree("marker").find("VipSticker") != std::string::npos; };
    sell(R"([{"booster_id": 103, "new_price": 3}, {"booster_id": 1, "new_price": 4}])");
    UserBoosters::addBooster(ShopListItems::VIP_SUBSCRIPTION_NEW, 1, rt::Value::record({{"days", 60}}));
    goToMap();
    EXPECT_TRUE(wearsSticker());
    driver.press("12");
    press<BossIntroDialog>("btnPlay");
    const SelectBossDamage& choice = waitForWindow<SelectBossDamage>();
    const auto price = [&choice] { return choice.getChild<rt::Text>("count_seed_1").text(); };
    EXPECT_EQ(price(), "0");
    driver.run(120);
    EXPECT_EQ(price(), "3");
    EXPECT_FALSE(wearsSticker());
    startLevel();
    playToTheEnd();
    const auto& offer = waitForWindow<BossLevelFailedLastChanceDialog>().getChild<ButtonWithPrice>("buy_button");
    EXPECT_EQ(offer.price(), "4");
    // The price rises while the player's finger is on the button, or just after the player has lifted the finger. The game
    // handles a click one frame later.
    for (const bool isLifted : {false, true}) {
        sell(R"([{"booster_id": 1, "new_price": 4}])");
        const rt::Point finger = driver.touchPoint("buy_button");
        const auto lift = [finger] { rt::stage().touch(1, rt::TouchPhase::Ended, finger); };
        driver.hold(finger);
        if (isLifted) lift();
        sell("[]");
        EXPECT_EQ(offer.price(), "29");
        if (!isLifted) lift();
        driver.run(1);
        EXPECT_EQ(Main::player.coins(), 100)
            << "the player pressed the button while it showed the price 4, so the game must not charge 29";
    }
}

TEST_F(LevelDialogs, FriendsListStaysVisibleDespiteConnectionLoss) {
    startLoggedIn({.level = 12});
    goToMap();
    driver.press("12");
    waitForWindow<LevelInfoDialog>();
    driver.run(1);
    driver.setNetwork(rt::NetworkAccess::Off);
    driver.run(12);
    driver.resize(1920, 1080);
    driver.run(1);
    EXPECT_TRUE(driver.find("topFriends"));
}

TEST_F(LevelDialogs, ExplodedCherryBombEndsLevelUnlessPlayerBuysMoves) {
    startAsGuest(13);
    replaceLevel(12, Game::ON_QUEST, true);
    goToMap();
    enterLevel();
    static_cast<CherryBombBall&>(*levelPlayer.field().addBall(0, 0, 84)).setCountdownTime(0);
    levelPlayer.level().checkEndGame();
    waitForWindow<LastChance>();
    EXPECT_TRUE(showsText("THE CHERRY EXPLODED!"));
    driver.press("close_button");
    waitForWindow<RetryLevelDialog>();
    EXPECT_EQ(reportedResults, Reports{resultText(BubbleMain::END_GAME_CHERRY_BOOM)});
}

TEST_F(LevelDialogs, BoughtAndGiftedMovesAreAddedOnlyOnce) {
    startAsGuest(13, 100);
    replaceLevel(12, Game::ON_QUEST);
    goToMap();
    enterLevel();
    const auto record = levelPlayer.level().gameState;
    HelpJammedFriend::getInstance().showHelp(record->type, "unknown");
    press<HelpJammedFriend>("btn_ok");
    driver.run(0.2);
    driver.pressKey("back");
    driver.run(2);
    EXPECT_EQ(record->movesLeft(), 1 + 3);

    PackLevelFailedLastChanceDialog::getInstance().showResults(BubbleMain::END_GAME_LOSE_MOVE, record, 50);
    press<PackLevelFailedLastChanceDialog>("buy_button");
    driver.run(2);
    EXPECT_EQ(record->movesLeft(), 1 + 3 + 5);

    HelpJammedFriend::getInstance().showHelp(record->type, "unknown");
    press<HelpJammedFriend>("btn_ok");
    // Starts the level again while the animation of the added moves is still running.
    Display::switchScreen(Display::GAME_SCREEN, {.level = levelRecord(level)});
    driver.run(2);
    EXPECT_EQ(levelPlayer.level().gameState->movesLeft(), 1) << "help for the previous attempt must not count in the new attempt";
}

TEST_F(LevelDialogs, LeavingTheMapClosesLevelInfoDialog) {
    startAsGuest(5);
    goToMap();
    Map::showLevelInfo("5");
    waitUntil([] { return LevelInfoDialog::existingInstance() != nullptr; }, "the level's info dialog");
    Display::switchScreen(Display::MENU_SCREEN);
    driver.run(3);
    EXPECT_FALSE(LevelInfoDialog::existingInstance() || Map::IS_LEVEL_INFO_SHOWN);
}
