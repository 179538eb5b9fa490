#include "server/AccountTest.h"

#include "analytics/GameLoadingMonitor.h"
#include "assets/AssetsLoader.h"
#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "data/UserBoosters.h"
#include "level/balls/BaseBall.h"
#include "level/dialogs/BoosterUnlockedDialog.h"
#include "map/Map.h"
#include "minesweeper/MinerManager.h"
#include "notices/SyncDialog.h"
#include "play/PlayedLevel.h"
#include "play/Progress.h"
#include "quests/QuestItem.h"
#include "quests/QuestManager.h"
#include "runtime/data/Digest.h"
#include "runtime/store/DataStores.h"
#include "server/MobileNetworkingManager.h"
#include "server/UnreportedWin.h"
#include "shop/ReturnGoldPopup.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "world/AssetHost.h"
#include "world/Modules.h"
#include "world/SaveServer.h"

#include <algorithm>
#include <sqlite3.h>

using namespace hollyfen;
using rt::Value;

namespace {

using Networking = MobileNetworkingManager;
using Condition = world::Condition;

struct Accounts : AccountTest {
    void connectToNetwork(const std::string& network) {
        world.forgetRequests();
        Networking::connectTo(network);
        driver.run(4);
        EXPECT_TRUE(isFree()) << "the game must accept input after it has connected to " << network;
    }
    static bool isFree() { return !LevelLoadingPanel::shownWithoutCook && Root3d::instance->isTouchable(); }
    static void winCurrentLevel() {
        Connection::startLevel(Value::record());
        Connection::endGame(Main::player.level(), 120, 0);
    }
    static std::string logText() {
        Log::writeBufferToFile();
        return rt::storage().read("log.txt").value_or("");
    }
    // Describes the save that the game would load if it were started again now.
    static std::string savedPossessionsText(const char* network) {
        rt::closeDataStores();
        return possessionsText(rt::dataStores().open(std::string("as/") + network));
    }
    void enterLevel(int level) {
        Display::switchScreen(Display::GAME_SCREEN, {.level = levelRecord(level)});
        driver.run(4);
    }
};

struct RemoteConfiguration : Accounts, testing::WithParamInterface<std::string> {
    AssetHost host;
};

// The parameter is true if the save is damaged, and false if another program has locked the file that contains the save.
struct UnreadableSave : Accounts, testing::WithParamInterface<bool> {};

struct SaveConflicts : Accounts {
    void uploadSaveFromOtherDevice(int level, const char* changes = "{}") {
        Value copy = Connection::createNewSave();
        for (int won = 1; won < level; ++won) copy["levels"].push(Value::record({{"level_id", won}, {"score", 100}}));
        copy["user"].set("level", level);
        copy["user"].set("coins", 777);
        copy["user_boosters"][1].set("count", 14);
        copy.set("gs_uid", "another");
        const Value members = parseJson(changes);
        for (const auto& [name, value] : members.members()) copy.set(name, value);
        world::uploadFromOtherDevice(world, copy);
        world.forgetRequests();
        Connection::sendSaveToMobServer();
        driver.run(3);
    }
    bool isChosen(const char* card) const { return driver.find(std::string(card) + "/tick")->isVisible(); }
};

} // namespace

TEST_F(Accounts, FirstStartUploadsGuestSaveWithSignature) {
    world.serverData("stock").set("settings", parseJson(R"({"miner": "1"})"));
    startAsGuest();
    const std::vector<world::Request> sent = world.requests("save");
    EXPECT_EQ(world.requestNames("save"), "save money_back get_stock get_loc_packs");
    EXPECT_EQ(world.lastRequest("config_prod.json").query.names(), "v b");
    const world::Fields& form = sent.at(0).form;
    EXPECT_EQ(form.names(), "method command save mob_version isint user_id gs_uid device_is_tablet device_name advertising_id "
                            "orvo_id mob_platform sig");
    EXPECT_EQ(form["user_id"] + " " + form["gs_uid"] + " " + form["device_name"], "0 g100000 android");
    EXPECT_EQ(form["advertising_id"], rt::md5("00000000-1111-2222-3333-444444444444int"));
    EXPECT_EQ(SharedManager::getSetting(SharedManager::KEY_UINFO, "uid").text(), form["advertising_id"])
        << "the device id must be stored for the next run of the game";
    EXPECT_EQ(possessionsText(world::lastGuestSave(world)), myPossessions()) << "the server must accept the signature";
    EXPECT_TRUE(MinerManager::isEnabled() && isFree());
}

// A configuration that is loaded without HTTPS can be forged. In the case "WithoutHttps", the proxy of this test sends a forged
// configuration.
TEST_P(RemoteConfiguration, IsUsedOnlyFromSecureSource) {
    const bool isNear = GetParam() != "WithoutHttps", namesServers = GetParam() != "WithoutAddresses",
               isBelieved = isNear && namesServers;
    const std::string page = isNear ? "/config.json" : "http://config.example/config.json",
                      address = isNear ? host.url(page) : page, named = world.url("/pages/named");
    const Value metrics = Value::record({{"autologurl", named}});
    if (namesServers) host.serve(page, rt::json::write(Value::record({{"mobile", named}, {"loadingmetrics", metrics}})));
    setenv("http_proxy", host.url("").c_str(), 1);
    for (const char* name : {"no_proxy", "NO_PROXY"}) unsetenv(name);
    driver.network = rt::NetworkAccess::All;
    world.serverSettings().set("remote_config", address);
    driver.preparations.push_back([&] { AssetsLoader::assetHostSettings().configAddress = address; });
    startAsGuest();
    GameLoadingMonitor::sendLogToServer();
    driver.run(1);
    EXPECT_EQ(world.requestNames("pages"), isBelieved ? "save money_back get_stock get_loc_packs named" : "");
    EXPECT_EQ(world.requestNames("save,logs"), isBelieved ? "" : "save money_back get_stock get_loc_packs autolog");
}
INSTANTIATE_TEST_SUITE_P(Accounts, RemoteConfiguration, testing::Values("FromThisComputer", "WithoutHttps", "WithoutAddresses"),
                         [](const auto& test) { return test.param; });

TEST_F(Accounts, RemoteConfigurationIsRequestedOverHttps) {
    std::atomic<bool> asked = false;
    const LoopbackServer proxy([&](const std::string& request) {
        asked = request.starts_with("CONNECT config.example:443 ");
        return LoopbackServer::closeConnection;
    });
    setenv("https_proxy", proxy.url("").c_str(), 1);
    for (const char* name : {"no_proxy", "NO_PROXY"}) unsetenv(name);
    driver.network = rt::NetworkAccess::All;
    world.serverSettings().set("remote_config", "https://config.example/config.json");
    startAsGuest();
    EXPECT_TRUE(asked);
}

TEST_F(Accounts, GameStartsEvenIfGameServicesNeverRespond) {
    driver.fakeDevice.gameServices->presetResults.set("login", "silent");
    startAsGuest();
    driver.run(15);
    EXPECT_TRUE(isFree());
    EXPECT_EQ(world.lastRequest("money_back").name, "");
    driver.run(15);
    EXPECT_EQ(world.lastRequest("money_back").name, "money_back");
}

TEST_F(Accounts, NoLoadingSpinnerIsShownOnDeviceWithoutGameServices) {
    driver.fakeDevice.gameServices->isSupported = false;
    startAsGuest();
    EXPECT_EQ(world.requestNames("save"), "save money_back get_stock get_loc_packs");
    EXPECT_EQ(logText().find("showWithoutCook"), std::string::npos);
}

TEST_F(Accounts, GuestProgressIsNotSentToTheGameServer) {
    startAsGuest();
    world.forgetRequests();
    std::string lives = std::to_string(Main::player.life);
    Connection::startLevel(Value::record());
    lives += std::to_string(Main::player.life);
    Connection::endGame(1, 120, 0);
    driver.run(1);
    EXPECT_EQ(lives + std::to_string(Main::player.life), "545");
    EXPECT_EQ(world.requestNames("game,save"), "save");
    EXPECT_EQ(world.lastRequest("save").method + " " + world.lastRequest("save").form["method"], "POST save");
    EXPECT_EQ(possessionsText(world::lastGuestSave(world)), "level 2 lives 5 gold 30 passed 1");
}

TEST_F(Accounts, OnlyFirstAccountToLogInReceivesGuestProgress) {
    startAsGuest(7, 90);
    connectToNetwork("vkm");
    EXPECT_TRUE(world.requestNames("game,save").starts_with("check_upgrade auth money_back get_stock get_loc_packs"))
        << world.requestNames("game,save");
    const world::Fields offer = world.lastRequest("check_upgrade").form;
    EXPECT_EQ(offer["social"] + " " + offer["from_gs"] + " " + world.lastRequest("auth").path, "vkm g100000 /game/vkm");
    EXPECT_EQ(possessionsText(parseJson(offer["save"])), "level 7 lives 5 gold 90 passed 6");
    winCurrentLevel();
    driver.run(1);
    EXPECT_EQ(myPossessions(), "level 8 lives 5 gold 90 passed 7 4x1");

    connectToNetwork("fbm");
    EXPECT_EQ(possessionsText(parseJson(world.lastRequest("check_upgrade").form["save"])), "level 1 lives 5 gold 30 passed 0");
    EXPECT_EQ(Main::player.level(), 1);
    EXPECT_EQ(logText().find("Robin"), std::string::npos) << "the log must not contain personal data";
    connectToNetwork("no");
    EXPECT_EQ(myPossessions(), "level 7 lives 5 gold 90 passed 6");
    EXPECT_EQ(Main::player.level(), 7);
    EXPECT_FALSE(world.serverData("facebook").has("session"));
    EXPECT_EQ(savedPossessionsText("vkm"), "level 8 lives 5 gold 90 passed 7 4x1");
}

TEST_F(Accounts, GuestProgressIsTransferredOnceDespiteServerError) {
    startAsGuest(7, 90);
    const auto offeredTo = [this](const char* id) {
        world::addPlayer(world, {.network = "vkm", .id = id});
        connectToNetwork("vkm");
        const std::string offered = possessionsText(parseJson(world.lastRequest("check_upgrade").form["save"])),
                          has = myPossessions();
        connectToNetwork("no");
        return offered + ", " + has;
    };
    const std::string his = "level 7 lives 5 gold 90 passed 6", none = "level 1 lives 5 gold 30 passed 0";
    world.setResponse("check_upgrade", world::Response{R"({"upgraded": true})", 500});
    EXPECT_EQ(offeredTo("1"), his + ", " + his);
    world.setResponse("check_upgrade");
    EXPECT_EQ(offeredTo("2"), none + ", " + none);
    EXPECT_EQ(offeredTo("1"), none + ", " + his);
}

TEST_F(Accounts, AutomaticLoginDoesNotTransferGuestProgress) {
    driver.preparations.push_back([] {
        storeGuestProgress(7, 90); // a guest has played on this device since the account's last login
        Value known = rt::dataStores().open("as/fbm"), save = Connection::createNewSave();
        save["user"].set("uid", "100000");
        for (const auto& [name, value] : save.members()) known.set(name, value);
    });
    startLoggedIn({.level = 5, .gold = 500});
    EXPECT_EQ(possessionsText(myAccount()), "level 5 lives 5 gold 500 passed 4");
    EXPECT_EQ(myPossessions(), possessionsText(myAccount()));
    EXPECT_EQ(Connection::load("no")["user"]["uid"].text(), "")
        << "the guest's progress must still be available for the guest's own first login";
}

TEST_F(Accounts, LevelReachedInNewerGameVersionIsNotLost) {
    startLoggedIn({.level = 150, .gold = 100});
    EXPECT_EQ(Main::player.level(), 120);
    Connection::emulateBuy(ShopListItems::BOOST_PICK);
    Connection::syncPlayerData();
    driver.run(1);
    EXPECT_EQ(myAccount()["user"]["level"].integer(), 150);
}

TEST_F(Accounts, GuestWhoWonAllLevelsCanPlayLevelAddedByUpdate) {
    driver.preparations.push_back([] {
        storeGuestProgress(30, 90);
        rt::dataStores().open("as/no")["levels"].push(Value::record({{"level_id", 30}, {"score", 120}}));
    });
    start();
    driver.run(5);
    EXPECT_EQ(myPossessions(), "level 31 lives 5 gold 90 passed 30");
}

TEST_F(Accounts, FreeBoosterIsSavedOnServer) {
    startLoggedIn({.level = 12});
    rt::Value save = Connection::load();
    save.set("boosters_timers", Value::list({Value::record({{"id", "2"}, {"time", 1}, {"start", 0}})}));
    Connection::syncPlayerData();
    driver.run(1);
    Connection::syncPlayerData();
    driver.run(1);
    EXPECT_EQ(myPossessions(), "level 12 lives 5 gold 30 passed 11 2x1");
    EXPECT_EQ(possessionsText(myAccount()), myPossessions());

    // After the player has used the booster, the server no longer lists it.
    Connection::updateBooster(ShopListItems::BOOST_PICK);
    driver.run(2);
    for (int day = 0; day < 2; ++day) {
        Connection::syncPlayerData();
        driver.run(1);
        rt::setWallClock(rt::wallClock() + 25 * 3600);
    }
    EXPECT_LE(UserBoosters::getCountById(ShopListItems::BOOST_PICK), 0)
        << "a player who has already owned this booster must not get a free one";
}

TEST_F(Accounts, SecondWinStaysPendingAfterServerConfirmsFirstWin) {
    startLoggedIn({.level = 12});
    world.setServerCondition({Condition::Late, 5}, "game");
    winCurrentLevel();
    driver.run(1);
    Connection::saveWin(13, 200);
    driver.run(10);
    EXPECT_EQ(Connection::load()["awaited_win"]["level"].integer(), 13);
}

TEST_F(Accounts, LifeReturnedAfterWinIsKeptDespiteLateResponse) {
    startLoggedIn({.level = 12});
    myAccount()["user"].set("life", 3);
    Connection::startLevel(Value::record());
    driver.run(1);
    EXPECT_EQ(Main::player.life, 2);
    world.setServerCondition({Condition::Late, 2}, "game");
    Connection::saveWin(12, 120);
    Connection::syncPlayerData();
    Connection::endGame(12, 120, 0);
    Map::updateLivesFromSave();
    for (int tenth = 0; tenth < 60; ++tenth, driver.run(0.1))
        ASSERT_EQ(Main::player.life, 3) << tenth << " tenths of a second after the win";
    EXPECT_EQ(myPossessions(), "level 13 lives 3 gold 30 passed 12");
}

TEST_F(Accounts, AccountIsLoadedFromGameServerIfSaveServerIsDown) {
    startAsGuest(7, 90);
    world.setServerCondition({Condition::Down}, "save");
    world::addPlayer(world, {.network = "vkm", .id = "1", .level = 20, .gold = 500});
    connectToNetwork("vkm");
    EXPECT_EQ(myPossessions(), "level 20 lives 5 gold 500 passed 19");
    EXPECT_EQ(Main::player.level(), 20);
    Connection::addCoins(5); // this gold is only on the device, because the game has not reported it to the server yet
    connectToNetwork("no");
    world.setServerCondition({Condition::Down}, "game");
    world::addPlayer(world, {.network = "vkm", .id = "2"});
    connectToNetwork("vkm");
    EXPECT_EQ(myPossessions(), "level 1 lives 5 gold 30 passed 0");
    EXPECT_EQ(Main::player.level(), 1);
    EXPECT_FALSE(world.lastRequest("auth").commandParameters.has("save"));
}

TEST_F(Accounts, ProgressMadeBeforeLoginResponseIsAddedToAccount) {
    startAsGuest();
    struct Case {
        world::Player player;
        Condition::Kind gameServerCondition;
        bool losesConnection;
        const char* expectedPossessions;
    };
    for (const Case& each :
         {Case{{"fbm", "1", 20, 500}, Condition::Down, false, "level 20 lives 4 gold 531 passed 19 2x3"},
          Case{{"vkm", "2", 20, 500}, Condition::InvalidResponse, true, "level 20 lives 4 gold 531 passed 19 2x3"},
          Case{{"okm", "3", 1, 30}, Condition::Truncated, false, "level 3 lives 4 gold 61 passed 2 2x4"}}) {
        world::addPlayer(world, player = each.player);
        const std::string before = possessionsText(myAccount());
        world.setServerCondition({each.gameServerCondition}, "game");
        connectToNetwork(player.network);
        Connection::onOrderSeedsComplete(Value::record({{"itemName", "coins_pack_100"}}));
        Connection::buyBoosterForSeeds(shopItem(ShopListItems::BOOST_PICK));
        Connection::forceSaveUpload(player.network);
        for (int level = 1; level <= 2; ++level) winCurrentLevel(), driver.run(1);
        EXPECT_EQ(myPossessions(), "level 3 lives 5 gold 61 passed 2 2x4");
        EXPECT_EQ(possessionsText(myAccount()), before);
        EXPECT_EQ(world.lastRequest("save").name, "");

        if (each.losesConnection) setOnline(false);
        world.setServerCondition({Condition::Up});
        if (each.losesConnection) setOnline(true);
        Connection::startLevel(Value::record());
        Connection::endGame(3, 0, 1);
        driver.run(2);
        EXPECT_EQ(myPossessions(), each.expectedPossessions);
        EXPECT_EQ(possessionsText(myAccount()), each.expectedPossessions);
        EXPECT_EQ(Main::player.level(), myAccount()["user"]["level"].integer());
    }
}

TEST_F(Accounts, PurchaseRightBeforeLogoutStillReachesAccount) {
    startAsGuest(1, 90);
    world::addPlayer(world, {.level = 12, .gold = 200});
    connectToNetwork("fbm");
    Connection::startLevel(Value::record());
    Connection::buyBoosterForSeeds(shopItem(ShopListItems::BOOST_PICK), createCallback("bought"));
    Connection::sendSeeds(15);
    connectToNetwork("no");
    Connection::endGame(12, 120, 0);
    EXPECT_EQ(myPossessions(), "level 1 lives 5 gold 90 passed 0");
    connectToNetwork("fbm");
    EXPECT_EQ(myPossessions(), "level 13 lives 5 gold 146 passed 12 2x3");
    EXPECT_EQ(possessionsText(myAccount()), myPossessions());
    EXPECT_EQ(callbackLog, "bought ");
}

TEST_F(Accounts, WinIsCreditedToPlayerWhoStartedTheLevel) {
    startLoggedIn({.level = 12});
    const std::tuple<const char*, const char*, bool> cases[] = {{"100000", "200000", false}, {"200000", "300000", true}};
    for (const auto& [winner, next, seesResults] : cases) {
        ASSERT_EQ(PellSocApi::network_user_id(), winner);
        Connection::startLevel(Value::record());
        enterLevel(12);
        if (seesResults) {
            Connection::saveWin(12, 100);
            Display::switchScreen(Display::MAP_SCREEN);
        }
        world::addPlayer(world, {.network = "fbm", .id = next, .level = 12});
        world::openFacebookSession(world);
        setOnline(false);
        setOnline(true);
        Connection::endGame(12, 100, 0);
        if (!seesResults) Display::switchScreen(Display::MAP_SCREEN);
        driver.run(60);
        EXPECT_EQ(accountOf(winner)["user"]["level"].integer(), 13);
        EXPECT_EQ(accountOf(next)["user"]["level"].integer(), 12);
        EXPECT_EQ(Main::player.level(), 12);
    }
    EXPECT_EQ(PellSocApi::network_user_id(), "300000") << "the new player must be logged in after the level";
}

TEST_F(Accounts, LoginDoesNotWaitForTheSaveServer) {
    startAsGuest(7, 90);
    world.setServerCondition({Condition::Silent}, "save");
    Networking::connectTo("fbm");
    driver.run(1);
    ASSERT_EQ(world.lastRequest("check_upgrade").name, "check_upgrade");
    EXPECT_EQ(PellSocApi::network() + " " + std::to_string(Main::player.coins()), "fbm 30");
    EXPECT_FALSE(Connection::load()["user"].has("uid"));
    setOnline(false);
    EXPECT_TRUE(isFree());
    EXPECT_EQ(Connection::load()["user"]["uid"].text(), player.id);
}

TEST_F(Accounts, PlayerRemainsGuestAfterFailedFacebookLogin) {
    startAsGuest(7);
    driver.fakeDevice.socialNetwork->presetResults.set("login", "cancel");
    connectToNetwork("fbm");
    EXPECT_TRUE(PellSocApi::isNO());
    driver.fakeDevice.socialNetwork->presetResults.remove("login");
    world.setServerCondition({Condition::Down}, "fb");
    Networking::connectTo("fbm");
    driver.run(1);
    EXPECT_TRUE(showsText("No network connection"));
    connectToNetwork("fbm");
    EXPECT_EQ(world.requestNames("fb"), "me me me me");
    EXPECT_EQ(PellSocApi::network() + " " + std::to_string(Main::player.level()), "no 7");
    world.setServerCondition({Condition::Up});
    connectToNetwork("fbm");
    EXPECT_TRUE(PellSocApi::isFb());
}

TEST_F(Accounts, PlayerIsLoggedInWhenConnectionReturns) {
    player.level = 9;
    player.gold = 70;
    world::addPlayer(world, player);
    driver.network = rt::NetworkAccess::Off;
    driver.preparations.push_back([this] {
        storeGuestProgress(9, 70);
        rt::dataStores().open("as/no").set("network", "fbm");
        const Value guest = rt::dataStores().open("as/no");
        for (const auto& [name, value] : guest.members()) rt::dataStores().open("as/fbm").set(name, value.copy());
        rt::dataStores().open("as/fbm")["user"].set("uid", player.id);
        storeLastNetwork("fbm");
    });
    start();
    driver.run(4);
    EXPECT_TRUE(PellSocApi::isFb() && isFree());
    winCurrentLevel();
    EXPECT_EQ(myPossessions(), "level 10 lives 5 gold 70 passed 9");
    setOnline(true);
    EXPECT_EQ(PellSocApi::network_user_id(), player.id);
    EXPECT_EQ(possessionsText(myAccount()), "level 10 lives 5 gold 70 passed 9");
    EXPECT_TRUE(isFree() && !showsText("signature"));
    EXPECT_EQ(savedPossessionsText("no"), "level 9 lives 5 gold 70 passed 8");
}

TEST_F(Accounts, SwitchingGameServicesAccountSwitchesGuestProgress) {
    driver.preparations.push_back([] {
        storeGuestProgress(7, 90);
        rt::dataStores().open("as/no").set("gs_uid", "somebody else");
        rt::dataStores().open("as/no").set("network", "no");
    });
    driver.fakeDevice.gameServices->presetResults.set("login", "cancel");
    start();
    driver.run(3);
    EXPECT_EQ(world.lastRequest("save").form["gs_uid"], "somebody else");
    EXPECT_EQ(Main::player.level(), 7);
    driver.fakeDevice.gameServices->presetResults.remove("login");
    Networking::gameService->signIn();
    driver.run(1);
    Connection::sendSaveToMobServer();
    driver.run(1);
    EXPECT_EQ(world.lastRequest("save").form["gs_uid"], "g100000");
    EXPECT_EQ(world.lastRequest("get_stock").form["gs_uid"], "g100000") << "the game must load the sales for the new guest";
    EXPECT_EQ(possessionsText(world::lastGuestSave(world)), "level 1 lives 5 gold 30 passed 0");
    EXPECT_EQ(Main::player.level(), 1);
    EXPECT_EQ(Connection::load()["network"].text(), "no");

    // The first guest, whose id is "somebody else", signs in to the game services again.
    Networking::gameService->playerId = "somebody else";
    Connection::sendSaveToMobServer();
    driver.run(1);
    EXPECT_EQ(world.lastRequest("save").form["gs_uid"], "somebody else");
    EXPECT_EQ(myPossessions(), "level 7 lives 5 gold 90 passed 6");
    EXPECT_EQ(possessionsText(Connection::findAccountSave("no", "g100000")), "level 1 lives 5 gold 30 passed 0");

    enterLevel(7);
    Networking::gameService->playerId = "g100000";
    Connection::sendSaveToMobServer();
    driver.run(1);
    EXPECT_EQ(Connection::ownerIdOfSave("no"), "somebody else")
        << "the guest's save must not be replaced by another guest's save while a level is running";
}

TEST_P(UnreadableSave, ReplacementSaveIsNotUploaded) {
    const bool damaged = GetParam();
    sqlite3* database = nullptr;
    const auto executeSql = [&database](const char* sql) {
        EXPECT_EQ(sqlite3_exec(database, sql, nullptr, nullptr, nullptr), SQLITE_OK);
    };
    driver.preparations.push_back([&] {
        storeGuestProgress(40, 900);
        rt::closeDataStores();
        sqlite3_open((driver.options.storageFolder + "/stores.db").c_str(), &database);
        if (!damaged) return executeSql("PRAGMA locking_mode = EXCLUSIVE; BEGIN EXCLUSIVE; DELETE FROM stores");
        executeSql("UPDATE stores SET record = substr(record, 2) WHERE name = 'as/no'");
        sqlite3_close(database);
    });
    start();
    driver.run(5);
    ASSERT_EQ(driver.fakeDevice.systemServices->alerts.size(), 1u);
    driver.answerAlert("OK");
    winCurrentLevel();
    Connection::buyBoosterForSeeds(shopItem(ShopListItems::LIFE));
    driver.run(5);
    EXPECT_EQ(myPossessions(), "level 2 lives 5 gold 1 passed 1");
    EXPECT_EQ(world.requestNames("game,save"), "money_back get_stock get_loc_packs");
    if (damaged) return;
    executeSql("ROLLBACK");
    sqlite3_close(database);
    Connection::sendSaveToMobServer();
    driver.run(1);
    EXPECT_EQ(myPossessions(), "level 40 lives 5 gold 900 passed 39");
    EXPECT_EQ(possessionsText(world::lastGuestSave(world)), myPossessions());
}
INSTANTIATE_TEST_SUITE_P(Accounts, UnreadableSave, testing::Bool());

TEST_F(Accounts, RewardLinkIsRedeemedOnceAfterLogin) {
    startAsGuest();
    const std::string signature = rt::md5("25.spring;7;b");
    rt::app().handleLaunch({"hollyfen://open?sig_reward=" + signature + "&reward=25.spring;7;b"});
    driver.run(10);
    EXPECT_EQ(world.requestNames("game"), "");
    connectToNetwork("fbm");
    Connection::sendAdLinkData();
    driver.run(4);
    EXPECT_EQ(std::ranges::count(world.requests("game"), "check_reward_link", &world::Request::name), 1);
    EXPECT_EQ(Main::player.coins(), 55);
    EXPECT_EQ(logText().find(signature), std::string::npos);
}

TEST_F(Accounts, GoldReturnedByServerIsAddedOnce) {
    world.serverData("refunds").set("guest", 50);
    startAsGuest();
    ASSERT_TRUE(ReturnGoldPopup::isOnScreen());
    EXPECT_TRUE(showsText("50"));
    press("btnAccept");
    Networking::checkMoneyBack();
    driver.run(2);
    EXPECT_FALSE(ReturnGoldPopup::isOpen());
    EXPECT_EQ(savedPossessionsText("no"), "level 1 lives 5 gold 80 passed 0");
}

TEST_F(Accounts, OutdatedGameVersionShowsOnlyUpdateButton) {
    startAsGuest(7);
    world.setResponse("get_stock", world::Response{R"({"error": "invalid_game_version"})"});
    LevelLoadingPanel::getInstance().showSuperImmortalSpinner();
    Connection::getStock();
    driver.run(2);
    enterLevel(7);
    Dialog::hideAll();
    LevelLoadingPanel::getInstance().showWithoutCook();
    driver.pressKey("back");
    driver.run(2);
    press("btnUpdate");
    EXPECT_EQ(driver.fakeDevice.systemServices->openedLinks, std::vector{Connection::STORE_LINK});
}

TEST_F(Accounts, FatalServerErrorBlocksTheLevel) {
    startLoggedIn({.level = 7});
    world.setCommandAnswer("new_game", R"({"error": {"error_message": "The gate is stuck."}})");
    Connection::startLevel(Value::record());
    enterLevel(7);
    driver.run(5);
    const LevelPlayer hand;
    const std::string before = hand.pieceCodes();
    const LevelPlayer::Move move = hand.possibleMoves().at(0);
    const auto middle = [&hand](int column, int row) { return hand.field().getBallByPosition(column, row)->toGlobal({}); };
    driver.swipe(middle(move.column, move.row), middle(move.column + !move.down, move.row + move.down));
    driver.pressKey("back");
    driver.run(3);
    EXPECT_EQ(hand.pieceCodes(), before);
    EXPECT_TRUE(Dialog::queue().empty() && showsText("The gate is stuck."));
    EXPECT_EQ(Main::player.life, 5);
}

TEST_F(Accounts, FatalLoginErrorBlocksTheMenu) {
    world.setCommandAnswer("auth", R"({"error": {"error_message": "The gate is stuck."}})");
    driver.options.arguments = {"network=fbm"};
    world::openFacebookSession(world);
    startAsGuest();
    EXPECT_TRUE(showsText("The gate is stuck."));
    EXPECT_THROW(driver.press("btnPlay"), drive::ActionError);
}

TEST_F(SaveConflicts, PlayerCanReplaceLocalSaveWithSaveFromServer) {
    startAsGuest(7, 90);
    enterLevel(7);
    uploadSaveFromOtherDevice(4);
    EXPECT_FALSE(SyncDialog::hasInstance());
    EXPECT_EQ(myPossessions(), "level 7 lives 5 gold 90 passed 6");
    Display::switchScreen(Display::MAP_SCREEN);
    driver.run(5);
    for (const char* text : {"Level 7", "90", "Level 4", "777", "14"}) EXPECT_TRUE(showsText(text)) << text;
    EXPECT_TRUE(isChosen("device1") && driver.find("device2/tablet")->isVisible());
    driver.pressKey("back");
    Dialog::hideAll();
    driver.resize(1920, 1080);
    driver.run(2);
    press("device2", 1);
    press("btnSelect");
    EXPECT_EQ(Main::player.level(), 4);
    winCurrentLevel();
    driver.run(3);
    EXPECT_FALSE(SyncDialog::isSync);
    EXPECT_EQ(possessionsText(world::lastGuestSave(world)), "level 5 lives 5 gold 777 passed 4 2x14 3x1")
        << "the player must get a free locust booster (3x1) for reaching level 5";
    EXPECT_EQ(savedPossessionsText("no"), possessionsText(world::lastGuestSave(world)));
    EXPECT_TRUE(SharedManager::getSetting(SharedManager::KEY_COOKIES, SharedManager::HAS_SYNCHRONIZED).boolean());
}

// When the guest logs in, the account gets the guest's progress. The game notes this in the guest's save. Later the player
// replaces the guest's save with a save from another device. The game must keep the note, so that the next login does not
// transfer progress again.
TEST_F(SaveConflicts, GuestProgressIsNotAddedToAccountTwice) {
    startAsGuest(7, 90);
    world::addPlayer(world, player = {.network = "vkm", .id = "1"});
    // Without the save server, the game itself adds the guest's progress to the account.
    world.setServerCondition({Condition::Down}, "save");
    connectToNetwork("vkm");
    connectToNetwork("no");
    world.setServerCondition({Condition::Up}, "save");
    uploadSaveFromOtherDevice(9);
    press("btnSelect");
    world.setServerCondition({Condition::Down}, "save");
    connectToNetwork("vkm");
    EXPECT_EQ(myPossessions(), "level 7 lives 5 gold 90 passed 6");
}

// After the purchase of a daily offer, the game tells the server to replace the stored save (field "rewrite"). But a newer save
// from another device must not be lost.
TEST_F(SaveConflicts, UploadAfterPurchaseDoesNotReplaceNewerSaveOnServer) {
    startAsGuest(7, 90);
    uploadSaveFromOtherDevice(9);
    press("device1", 1);
    press("btnSelect");
    const auto buy = [this] {
        Connection::onOrderSeedsComplete(Value::record({{"itemName", "coins_pack_action_100"}}));
        driver.run(3);
    };
    world.forgetRequests();
    buy();
    EXPECT_EQ(world.lastRequest("save").form["rewrite"], "1");
    Value copy = Connection::createNewSave();
    copy["user"].set("level", 9);
    copy.set("gs_uid", "another");
    world::uploadFromOtherDevice(world, copy);
    buy();
    EXPECT_TRUE(SyncDialog::hasInstance());
    EXPECT_EQ(world::lastGuestSave(world)["user"]["level"], 9);
}

// The server must receive the completed quest before the reward's gold. Otherwise, the player could collect the same reward again
// on another device.
TEST_F(Accounts, CompletedQuestIsUploadedBeforeItsReward) {
    startLoggedIn({.level = 16});
    const auto quest = QuestManager::instance().activeQuest(3);
    ASSERT_TRUE(quest);
    quest->setState(QuestItem::STATE_REWARD);
    driver.run(1);
    world.setServerCondition({Condition::Down}, "game");
    QuestManager::payReward(*quest);
    driver.run(1);
    myAccount().set("quest_data", R"({"passedQuests": [20], "activeQuests": []})"); // another device has completed quest 20
    world.forgetRequests();
    world.setServerCondition({}, "game");
    Connection::getSocialMail(); // the game uploads the completed quest before it sends this command
    driver.run(1);
    EXPECT_EQ(world.requestNames("game"), "up mobile_quest_save up up check_mail_in");
    EXPECT_EQ(possessionsText(myAccount()), "level 16 lives 5 gold 35 passed 15");
    EXPECT_EQ(parseJson(myAccount()["quest_data"].text())["passedQuests"], parseJson("[3, 20]"));
    EXPECT_TRUE(QuestManager::instance().isPassed(20));
}

TEST_F(SaveConflicts, GoldBoughtDuringConflictIsAddedToBothSaves) {
    startAsGuest(7, 90);
    uploadSaveFromOtherDevice(9);
    Connection::onOrderSeedsComplete(Value::record({{"itemName", "coins_pack_100"}}));
    driver.run(1);
    for (const char* gold : {"190", "877"}) EXPECT_TRUE(showsText(gold)) << gold;
    press("btnSelect");
    EXPECT_EQ(myPossessions(), "level 9 lives 5 gold 877 passed 8 2x14");
}

TEST_F(SaveConflicts, SaveFromServerIsPreselectedIfBothSavesReachedSameLevel) {
    startAsGuest(7, 90);
    uploadSaveFromOtherDevice(7);
    EXPECT_TRUE(isChosen("device2"));
    press("device1", 1);
    press("btnSelect");
    EXPECT_EQ(world.lastRequest("save").form["rewrite"], "1");
    EXPECT_EQ(possessionsText(world::lastGuestSave(world)), "level 7 lives 5 gold 90 passed 6");
    EXPECT_EQ(savedPossessionsText("no"), possessionsText(world::lastGuestSave(world)));
}

TEST_F(SaveConflicts, InvalidSaveFromServerCausesNoConflict) {
    startAsGuest(7, 90);
    for (const auto& [changes, heard] : {std::pair{R"({"user": null})", "save"},
                                         {R"({"levels": [null]})", "save"},
                                         {R"({"user": {"level": 9, "coins": 5, "sn": "vkm"}})", "save save"}}) {
        uploadSaveFromOtherDevice(9, changes);
        EXPECT_FALSE(SyncDialog::isSync) << changes;
        EXPECT_EQ(world.requestNames("save"), heard);
    }
    uploadSaveFromOtherDevice(9);
    connectToNetwork("fbm");
    EXPECT_FALSE(SyncDialog::isSync || SyncDialog::hasInstance())
        << "a player who has logged in must not be asked to choose between two saves of the guest";
}

// The save on this device and the save on the server each contain a win whose results were not shown yet. The player chooses the
// save from the server. The game must then count only the win and the quest progress in that save.
TEST_F(SaveConflicts, QuestProgressIncludesOnlyWinsFromSelectedSave) {
    startAsGuest(16, 90);
    Connection::questsSynchronize();
    const auto quest = [] { return QuestManager::instance().activeQuest(3); };
    quest()->setState(QuestItem::STATE_ACTIVE);
    const Value there = parseJson(R"({"level": 18, "score": 120, "quests": [["butter_fly", 5, 10]]})"),
                changes = Value::record({{"awaited_win", there}, {"questsData", Connection::load()["questsData"]}});
    Connection::saveWin(16, 120);
    UnreportedWin::setQuestProgress(parseJson(R"([["butter_fly", 12, 10]])"));
    uploadSaveFromOtherDevice(18, rt::json::write(changes).c_str());
    press("btnSelect");
    EXPECT_EQ(myPossessions(), "level 19 lives 5 gold 777 passed 18 2x14");
    EXPECT_EQ(Main::player.level(), 19);
    EXPECT_EQ(quest()->complete_conditions[0]->progress(), 5);
    Connection::endGame(16, 120, 0);
    EXPECT_EQ(quest()->complete_conditions[0]->progress(), 5);
    winCurrentLevel();
    EXPECT_EQ(myPossessions(), "level 20 lives 5 gold 777 passed 19 2x14");
}

TEST_F(SaveConflicts, BoosterUnlockedOnOtherDeviceIsAnnounced) {
    startAsGuest(3, 90);
    press("btnPlay", 8);
    uploadSaveFromOtherDevice(4, R"({"awaited_win": {"level": 4, "score": 120, "quests": []}})");
    press("btnSelect", 5);
    EXPECT_TRUE(BoosterUnlockedDialog::isOpen());
}

// The other device has an older version of the game, in which level 30 is the last level.
TEST_F(SaveConflicts, Level31IsUnlockedIfLevel30IsWonInChosenSave) {
    startAsGuest(7, 90);
    Value levels = Value::list();
    for (int won = 1; won <= 30; ++won) levels.push(Value::record({{"level_id", won}, {"score", 120}}));
    uploadSaveFromOtherDevice(30, rt::json::write(Value::record({{"levels", levels}})).c_str());
    press("btnSelect");
    EXPECT_EQ(Main::player.level(), 31);
}
