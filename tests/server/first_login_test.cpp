#include "server/AccountTest.h"

#include "app/Main.h"
#include "runtime/store/DataStores.h"
#include "server/MobileNetworkingManager.h"
#include "shop/GameRun.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "toolkit/windows/Dialog.h"
#include "world/Modules.h"

// In these tests, a guest logs in for the first time, and the save server does not confirm that the account has received the
// guest's progress.
using namespace hollyfen;
using rt::Value;

namespace {

using Networking = MobileNetworkingManager;
using Condition = world::Condition;

constexpr const char *beginnerPossessions = "level 1 lives 5 gold 30 passed 0",
                     *guestPossessions = "level 7 lives 5 gold 90 passed 6";

void logIn(drive::Driver& driver, const std::string& network) {
    Networking::connectTo(network);
    driver.run(10);
}

struct FirstLogin : AccountTest {
    static Value boosterEntry(const Value& save, int id) { return PlayerSave::boosterEntry(save["user_boosters"], id); }
    static int pickCount(const Value& save) { return boosterEntry(save, ShopListItems::BOOST_PICK)["count"].integer(); }
    void connectToNetwork(const std::string& network) { logIn(driver, network); }
    void addAccount(int id, int level = 1, int gold = 30) {
        world::addPlayer(world, player = {.network = "vkm", .id = std::to_string(id), .level = level, .gold = gold});
    }
    void repairServersAndSync() {
        world.setServerCondition({Condition::Up}, "save");
        world.setServerCondition({Condition::Up}, "game");
        for (int i = 0; i < 2; ++i) {
            Connection::syncPlayerData();
            driver.run(2);
        }
    }
    // The guest logs in to the account `id` while the save server is down. The game treats this as the guest's first login.
    void logInForFirstTime(int id) {
        Connection::load("no")["user"].remove("uid");
        world.setServerCondition({Condition::Down}, "save");
        connectToNetwork("vkm");
        world.setResponse("auth");
        repairServersAndSync();
        EXPECT_EQ(possessionsText(myAccount()), myPossessions())
            << "the server must know everything that is in the save of account " << id;
    }
    // Starts the game. One guest logs in to account 1 and out again. Then the device gets a new guest, who has never logged in.
    void startWithSecondGuest(int level, int gold, int guestLevel, int guestGold) {
        startAsGuest();
        addAccount(1, level, gold);
        connectToNetwork("vkm");
        connectToNetwork("no");
        Networking::gameService->playerId = "another";
        Connection::sendSaveToMobServer();
        driver.run(2);
        ASSERT_EQ(myPossessions(), beginnerPossessions);
        const Value save = Connection::load();
        for (int won = 1; won < guestLevel; ++won) save["levels"].push(Value::record({{"level_id", won}, {"score", 100}}));
        save["user"].set("level", guestLevel);
        save["user"].set("coins", guestGold);
        Connection::clearUserData("no");
    }
    void winUntilLevel(int level) {
        while (Main::player.level() < level) {
            Connection::startLevel(Value::record());
            Connection::endGame(Main::player.level(), 120, 0);
            driver.run(2);
        }
    }
};

} // namespace

// The game is killed during a guest's first login, while it waits for the response to the login or to the upload of the guest's
// progress.
TEST(FirstLoginAfterRestart, TransfersGuestProgress) {
    for (const char* const silent : {"up", "auth"}) {
        const RestartableDevice device;
        device.runGame([silent](GameRun& gameRun) {
            gameRun.startAsGuest(7, 90);
            world::addPlayer(gameRun.world, {.network = "vkm", .id = "1"});
            gameRun.world.setServerCondition({Condition::Down}, "save");
            gameRun.world.setResponse(silent, world::Response{"", 200});
            logIn(gameRun.driver, "vkm");
        });
        device.runGame([silent](GameRun& gameRun) {
            gameRun.start();
            gameRun.driver.run(20);
            EXPECT_EQ(AccountTest::myPossessions(), guestPossessions) << silent;
            EXPECT_EQ(possessionsText(world::account(gameRun.world, "vkm", "1")), guestPossessions) << silent;
        });
    }
}

// The game is killed before it has sent the guest's progress to the account. After the restart, the social network is slow to
// send the player's profile.
TEST(FirstLoginAfterRestart, SendsGuestProgressBeforeOtherCommands) {
    const RestartableDevice device;
    device.runGame([](GameRun& gameRun) {
        gameRun.startAsGuest(7, 90);
        world::addPlayer(gameRun.world, {.network = "vkm", .id = "1"});
        gameRun.world.setServerCondition({Condition::Late, 5}, "vk");
        Networking::connectTo("vkm");
        for (int tenths = 0; tenths < 300 && PellSocApi::isNO(); ++tenths) gameRun.driver.run(0.1);
        gameRun.driver.run(1);
    });
    device.runGame([](GameRun& gameRun) {
        gameRun.world.setServerCondition({Condition::Down}, "vk");
        gameRun.start();
        gameRun.driver.run(20);
        gameRun.world.setServerCondition({Condition::Late, 7}, "vk");
        for (int i = 0; i < 20; ++i) {
            Connection::trackEvent("x");
            gameRun.driver.run(3);
        }
        EXPECT_EQ(AccountTest::myPossessions(), guestPossessions);
    });
}

// The player logs in while the game server is down, and does not play. When the server responds again, the game must show the
// guest's progress.
TEST_F(FirstLogin, AccountGetsGuestProgressAfterServerOutage) {
    startAsGuest(7, 90);
    world::addPlayer(world, player = {.network = "fbm", .id = "1"});
    world.setServerCondition({Condition::Down}, "game");
    Networking::connectTo("fbm");
    bool isWarned = false;
    for (int tenths = 0; tenths < 100; ++tenths) {
        driver.run(0.1);
        isWarned = isWarned || showsText("No network connection");
    }
    EXPECT_TRUE(isWarned) << "the player must be told that the server cannot be reached";
    ASSERT_EQ(myPossessions(), beginnerPossessions);
    world.forgetRequests();
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::AUTH_OK, &listener, [this] { callbackLog += "changed "; });
    driver.run(300);
    EXPECT_EQ(world.requestNames(), "auth auth auth auth auth");
    world.setServerCondition({Condition::Up}, "game");
    world.setCommandAnswer("auth", R"({"error": {"error_message": "Back soon"}})");
    driver.run(60);
    EXPECT_FALSE(Dialog::hasAnyDialog());
    EXPECT_EQ(callbackLog, "");
    world.setResponse("auth");
    driver.run(60);
    EXPECT_EQ(myPossessions(), guestPossessions);
    EXPECT_EQ(callbackLog, "changed ");
    world.forgetRequests();
    driver.run(300);
    EXPECT_EQ(world.requestNames("game"), "");
}

// The Facebook session on the device changes to another player while the game still waits for the response to the first player's
// login.
TEST_F(FirstLogin, DoesNotAddGoldOfAnotherPlayer) {
    startLoggedIn({.network = "fbm", .id = "3"});
    const auto comes = [this](const char* id, int level, int gold) {
        world::addPlayer(world, player = {.network = "fbm", .id = id, .level = level, .gold = gold});
        world::openFacebookSession(world);
        Networking::connectTo("fbm"); // the game does the same when the internet connection returns
    };
    world.setServerCondition({Condition::Down}, "game");
    comes("1", 12, 5000);
    driver.run(15);
    Connection::addCoins(100);
    world.forgetRequests();
    for (const char* const peer : {"game", "fb"}) world.setServerCondition({Condition::Late, 2}, peer);
    for (int tenths = 0; tenths < 700 && world.requestNames("game").empty(); ++tenths) driver.run(0.1);
    driver.run(1);
    comes("2", 1, 0);
    driver.run(40);
    EXPECT_EQ(possessionsText(myAccount()), "level 1 lives 5 gold 0 passed 0");
    EXPECT_EQ(myPossessions(), possessionsText(myAccount()));
}

// If the save server does not respond, the game must still send its requests to the game server.
TEST_F(FirstLogin, TransfersGuestProgressWhileTheSaveServerHangs) {
    startAsGuest(7, 90);
    addAccount(1);
    world.setServerCondition({Condition::Late, 9}, "save");
    Connection::getStock();
    driver.run(20);
    connectToNetwork("vkm");
    driver.run(10);
    EXPECT_EQ(myPossessions(), guestPossessions);
}

// Without a save server, the game itself adds the guest's progress to the first account. Other accounts must not receive this
// progress.
TEST_F(FirstLogin, OnlyFirstAccountGetsGuestProgressWithoutSaveServer) {
    world.serverSettings().set("mobile", "");
    startAsGuest(7, 90);
    addAccount(1);
    connectToNetwork("vkm");
    EXPECT_EQ(myPossessions(), guestPossessions);
    repairServersAndSync();
    EXPECT_EQ(possessionsText(myAccount()), guestPossessions);
    connectToNetwork("no");
    winUntilLevel(9);
    Connection::addCoins(500);
    for (const auto& [id, his] : {std::pair{2, beginnerPossessions}, {1, guestPossessions}}) {
        addAccount(id);
        connectToNetwork("vkm");
        EXPECT_EQ(myPossessions(), his) << id;
        connectToNetwork("no");
    }
}

// For a new player, the server may leave out the lists of boosters and levels, because they are empty.
TEST_F(FirstLogin, TransfersLevelsAndItemsIfTheAccountHasNone) {
    startAsGuest(7, 90);
    world::getOrCreateItem(Connection::load("no"), ShopListItems::BOOST_PICK).set("count", 3);
    Connection::load("no")["user"].set("max_life", PlayerSave::MAX_LIVES_WITH_AMULET);
    Connection::load("no")["user"].set("life_time", world::World::now()); // no life is refilled during the test
    for (int id = 1; const char* const lists : {R"("user_boosters": null, "levels": null)", R"("levels": [])",
                                                R"("user_boosters": [])", R"("user_boosters": [], "levels": false)"}) {
        addAccount(id);
        world.setCommandAnswer("auth", fmt::format(R"({{"user": {{"level": 1, "coins": 30, "life": 5}}, {}}})", lists));
        logInForFirstTime(id++);
        EXPECT_EQ(myPossessions(), std::string(guestPossessions) + " 2x3") << lists;
        EXPECT_EQ(myAccount()["user"]["max_life"].integer(), PlayerSave::MAX_LIVES_WITH_AMULET) << lists;
        connectToNetwork("no");
    }
}

// The player has used the account's last booster on a tablet, so the server's list of boosters is empty.
TEST_F(FirstLogin, TransfersGuestBoostersToAccountThatHasNone) {
    startWithSecondGuest(3, 30, 7, 90);
    world::getOrCreateItem(Connection::load("vkm"), ShopListItems::BOOST_PICK).set("count", 1);
    world::getOrCreateItem(Connection::load("no"), ShopListItems::BOOST_LOCUST).set("count", 4);
    logInForFirstTime(1);
    EXPECT_GE(boosterEntry(Connection::load(), ShopListItems::BOOST_LOCUST)["count"].integer(), 4) << myPossessions();
}

TEST_F(FirstLogin, PlayerLosesNoGoldOrBoosters) {
    struct Holdings {
        int gold, lives, picks;
        void writeTo(const Value& save) const {
            Value user = save["user"];
            user.set("coins", gold);
            user.set("life", lives);
            user.set("life_time", world::World::now());
            world::getOrCreateItem(save, ShopListItems::BOOST_PICK).set("count", picks);
        }
    };
    const struct {
        const char* what;
        Holdings guest, account;
    } cases[] = {{"the guest has more boosters", {90, 5, 1}, {30, 5, 0}},
                 {"the account has more boosters", {90, 5, 0}, {30, 5, 1}},
                 {"the account has more gold", {0, 5, 1}, {500, 5, 1}},
                 {"both have only two lives", {90, 2, 1}, {30, 2, 1}}};
    startAsGuest(7, 90);
    for (int id = 1; const auto& [what, his, accounts] : cases) {
        addAccount(id, 5);
        his.writeTo(Connection::load("no"));
        accounts.writeTo(myAccount());
        logInForFirstTime(id++);
        const Value save = Connection::load(), user = save["user"];
        EXPECT_GE(user["coins"].integer(), std::max(his.gold, accounts.gold)) << what;
        EXPECT_GE(user["life"].integer(), std::min(his.lives, accounts.lives)) << what;
        EXPECT_GE(pickCount(save), std::max(his.picks, accounts.picks)) << what;
        connectToNetwork("no");
    }
}

TEST_F(FirstLogin, LongerSubscriptionOfGuestOrAccountIsKept) {
    constexpr int hour = 3600, day = 24 * hour, vip = ShopListItems::VIP_SUBSCRIPTION;
    struct Bought {
        int id, secondsAgo, duration;
        void writeTo(const Value& save) const {
            const Value entry = world::getOrCreateItem(save, id);
            for (Value bought = entry; const auto& [name, value] : {std::pair{"count", std::int64_t(1)},
                                                                    {"buyTime", world::World::now() - secondsAgo},
                                                                    {"days", duration - secondsAgo},
                                                                    {"expiresDefault", duration}})
                bought.set(name, value);
        }
    };
    const struct {
        const char* what;
        Bought guest, account;
    } cases[] = {{"the guest has the longer subscription", {vip, 2 * day, 30 * day}, {vip, hour, day}},
                 {"the account has the longer subscription", {vip, hour, day}, {vip, 2 * day, 30 * day}},
                 {"the account has a one-day subscription",
                  {vip, hour, 30 * day},
                  {ShopListItems::VIP_SUBSCRIPTION_1_DAY, 2 * hour, day}}};
    startAsGuest(7, 90);
    for (int id = 1; const auto& [what, his, accounts] : cases) {
        addAccount(id++, 3);
        his.writeTo(Connection::load("no"));
        accounts.writeTo(myAccount());
        Connection::load("no")["user"].remove("uid");
        world.setServerCondition({Condition::Down}, "save");
        connectToNetwork("vkm");
        repairServersAndSync();
        EXPECT_GE(boosterEntry(Connection::load(), vip)["days"].integer(), 27 * day) << what;
        connectToNetwork("no");
    }
}

TEST_F(FirstLogin, KeepsQuestProgressOfTheAccount) {
    startWithSecondGuest(20, 30, 25, 900);
    Connection::questsSynchronize();
    const auto condition = [] { return Connection::load("vkm")["questsData"]["activeQuests"][0]["complete_conditions"][0]; };
    Value(condition()).set("have", 29);
    world.setServerCondition({Condition::Down}, "save");
    world.setServerCondition({Condition::Truncated}, "game");
    connectToNetwork("vkm");
    repairServersAndSync();
    EXPECT_EQ(myPossessions(), "level 25 lives 5 gold 900 passed 24");
    EXPECT_EQ(condition()["have"].integer(), 29);
}

// The servers fail, so the account does not receive the guest's progress. The player then plays with the account until it reaches
// the guest's level, and logs in again.
TEST_F(FirstLogin, GuestGoldIsNotLostWhenAccountReachesGuestLevel) {
    startWithSecondGuest(6, 30, 7, 900);
    world.setServerCondition({Condition::Down}, "save");
    world.setServerCondition({Condition::Truncated}, "game");
    connectToNetwork("vkm");
    repairServersAndSync();
    driver.run(60);
    winUntilLevel(7);
    connectToNetwork("no");
    connectToNetwork("vkm");
    EXPECT_GE(Main::player.coins(), 900) << myPossessions();
}

TEST_F(FirstLogin, TransfersGuestGoldDespiteEmptyLoginResponse) {
    startAsGuest(3, 900);
    addAccount(1);
    world.setServerCondition({Condition::Down}, "save");
    world.setCommandAnswer("auth", "{}");
    connectToNetwork("vkm");
    world.setResponse("auth");
    repairServersAndSync();
    driver.run(60);
    winUntilLevel(3);
    connectToNetwork("no");
    connectToNetwork("vkm");
    EXPECT_GE(Main::player.coins(), 900) << myPossessions();
}

// The save comes from an older version of the game. That version did not store a copy of the data that the server has.
TEST_F(FirstLogin, TransfersGuestProgressIfSaveIsFromOlderVersion) {
    startWithSecondGuest(3, 30, 7, 900);
    Value save = Connection::load("vkm");
    save.set("lostNetOnSoc", true);
    save.remove("known_to_server");
    logInForFirstTime(1);
    driver.run(60);
    EXPECT_EQ(myPossessions(), "level 7 lives 5 gold 900 passed 6");
}

// A guest logs in as player 1, but the server does not respond, so the guest's progress is not transferred yet. Then player 2
// logs in on the same device. Only player 1 may get the guest's progress.
TEST_F(FirstLogin, TransfersGuestProgressOnlyToPlayerWhoLoggedInFirst) {
    startAsGuest(7, 90);
    addAccount(1);
    world.setServerCondition({Condition::Down}, "save");
    world.setResponse("up", world::Response{"", 200});
    connectToNetwork("vkm");
    connectToNetwork("no");
    addAccount(2, 4, 100);
    connectToNetwork("vkm");
    EXPECT_EQ(myPossessions(), "level 4 lives 5 gold 100 passed 3");
    connectToNetwork("no");
    world.setResponse("up");
    addAccount(1);
    world::addAmount(myAccount()["user"], "coins", 240); // the player has bought this gold on a tablet
    connectToNetwork("vkm");
    repairServersAndSync();
    EXPECT_EQ(myPossessions(), "level 7 lives 5 gold 330 passed 6");
    EXPECT_EQ(possessionsText(myAccount()), myPossessions());
}

// The guest pays for gold and logs in. The payment is confirmed before the game server has responded to the login.
TEST_F(FirstLogin, TransfersGoldBoughtAsGuest) {
    startAsGuest(7, 90);
    InAppPurchaseManger::startStoreModule();
    driver.run(3);
    world.setServerCondition({Condition::Down}, "verify");
    Connection::buyCoinsPack(Value::record({{"pack_id", "240"}}), {}, {});
    driver.run(3);
    ASSERT_EQ(world.serverData("orders").size(), 1);
    addAccount(1);
    world.setServerCondition({Condition::Down}, "save");
    world.setServerCondition({Condition::Down}, "game");
    connectToNetwork("vkm");
    world.setServerCondition({Condition::Up}, "verify");
    driver.sendToBackground();
    driver.bringToForeground();
    driver.run(10);
    EXPECT_EQ(myPossessions(), "level 1 lives 5 gold 270 passed 0");
    repairServersAndSync();
    EXPECT_EQ(myPossessions(), "level 7 lives 5 gold 330 passed 6");
}
