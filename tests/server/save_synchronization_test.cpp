#include "server/AccountTest.h"

#include "app/Main.h"
#include "base/Timestamp.h"
#include "data/User.h"
#include "data/UserBoosters.h"
#include "minesweeper/MinerManager.h"
#include "play/Progress.h"
#include "runtime/store/DataStores.h"
#include "server/MobileDevicePropertiesUtil.h"
#include "server/MobileNetworkingManager.h"
#include "toolkit/windows/Dialog.h"
#include "world/Modules.h"
#include "world/SaveServer.h"
#include "world/Shop.h"

#include <atomic>
#include <optional>

// Regression tests for situations in which players lost something that they had won, bought or been given.
using namespace hollyfen;
using rt::Value;

namespace {

using Networking = MobileNetworkingManager;
using Condition = world::Condition;

struct SaveSynchronization : AccountTest {
    static int itemCount(const Value& save, int id) {
        return PlayerSave::boosterEntry(save["user_boosters"], id)["count"].integer();
    }
    static int gold() { return Connection::load()["user"]["coins"].integer(); }
    Value guestAccount() { return world::account(world, "no", MobileDevicePropertiesUtil::getSomeID()); }
    void syncTwice() {
        world.setServerCondition({Condition::Up});
        for (int i = 0; i < 2; ++i) {
            PellSocApi::isNO() ? Connection::sendSaveToMobServer() : Connection::syncPlayerData();
            driver.run(2);
        }
    }
    // Waits until the game server has received exactly these commands.
    void waitForCommands(const std::string& heard) {
        for (int i = 0; i < 400 && world.requestNames("game") != heard; ++i) driver.run(1.0 / 60);
        ASSERT_EQ(world.requestNames("game"), heard);
    }
    // Makes the game server respond to the next command of this name with `answer`. Later commands get normal responses.
    void answerOnce(const std::string& command, const std::string& answer) {
        world.setResponse(command, [this, command, answer](const world::Request&) {
            world.setResponse(command);
            return world::Response::commandAnswer(answer);
        });
    }
    // Makes the game server ignore all uploaded saves. The server responds with `said`, or with the account's old data if `said`
    // is not set.
    void ignoreUploadedSaves(const std::optional<world::Response>& said = {}) {
        world.setResponse("up", [this, said](const world::Request& request) {
            if (said && request.commandParameters.has("save")) return *said;
            const Value account = world::account(world, "fbm", player.id);
            return world::Response::commandAnswer(
                rt::json::write(PlayerSave::selectMembers(account, {"user", "user_boosters", "levels"})));
        });
    }
    void connectToNetwork(const std::string& network) {
        Networking::connectTo(network);
        driver.run(4);
    }
    // A guest on level 7 logs in to a new account. The save server fails, so the game itself adds the guest's progress to the
    // account.
    void logInWhileTheSaveServerFails() {
        startAsGuest(7, 90);
        world.setResponse("check_upgrade", world::Response{R"({"message": "x"})", 500});
        world::addPlayer(world, player = {.network = "vkm", .id = "1"});
        connectToNetwork("vkm");
        ASSERT_EQ(myPossessions(), "level 7 lives 5 gold 90 passed 6");
    }
    // The player wins a level offline, but does not see the results. Then the player plays on a tablet, and logs in on this
    // device again.
    void winWithoutSeeingResults(int level, const std::function<void()>& playOnTablet) {
        Connection::startLevel(Value::record());
        Connection::load().set("awaited_win", Value::record({{"level", level}, {"score", 120}}));
        playOnTablet();
        connectToNetwork("no");
        setOnline(true);
        connectToNetwork("fbm");
        syncTwice();
    }
    // A guest wins 500 gold in a tournament. Only the server knows this, because the response with the prize is truncated.
    void loseAnswerWithPrize() {
        const int before = gold();
        Connection::syncPlayerData();
        driver.run(2);
        guestAccount().set("miner", Value::record({{"stars", 99999}, {"round_ends", 1}}));
        world.setServerCondition({Condition::Truncated}, "game");
        Connection::getTopMinerGame();
        driver.run(2);
        ASSERT_EQ(guestAccount()["user"]["coins"].integer(), before + 500);
        ASSERT_EQ(gold(), before);
    }
};

} // namespace

// The player gets a free booster offline and uses it immediately. Later the game uploads both changes, and the response is lost.
TEST_F(SaveSynchronization, FreeBoosterUsedOfflineIsDeductedOnce) {
    startLoggedIn({.level = 4, .gold = 500});
    world::getOrCreateItem(myAccount(), ShopListItems::BOOST_LOCUST).set("count", 3);
    Connection::syncPlayerData();
    driver.run(1);
    setOnline(false);
    Connection::startLevel(Value::record());
    Connection::endGame(4, 120, 0); // the player gets a free locust booster for reaching level 5
    Connection::updateBooster(ShopListItems::BOOST_LOCUST);
    driver.run(1);
    EXPECT_EQ(itemCount(Connection::load(), ShopListItems::BOOST_LOCUST), 3);
    std::atomic<int> ups = 0;
    // The server accepts an uploaded save, but its response is empty. Requests without a save get a normal response.
    world.setResponse("up", [&](const world::Request& request) {
        Value account = world::account(world, "fbm", player.id);
        if (request.commandParameters.has("save")) {
            const Value brought = parseJson(request.commandParameters["save"].text());
            for (const char* const list : {"user_boosters", "levels"}) account.set(list, brought[std::string_view(list)]);
            account["user"].set("level", brought["user"]["level"]);
            ++ups;
            return world::Response{"", 200};
        }
        return world::Response::commandAnswer(
            rt::json::write(PlayerSave::selectMembers(account, {"user", "user_boosters", "levels"})));
    });
    setOnline(true);
    driver.run(3);
    EXPECT_GT(ups, 0);
    world.setResponse("up");
    syncTwice();
    EXPECT_GE(itemCount(Connection::load(), ShopListItems::BOOST_LOCUST), 3) << myPossessions();
    EXPECT_GE(itemCount(myAccount(), ShopListItems::BOOST_LOCUST), 3);
}

// Before the game uploads a save, it asks for the server's data. If the response contains no valid data about the player, the
// game must ask again.
TEST_F(SaveSynchronization, SaveIsUploadedOnlyAfterReadingServerData) {
    startLoggedIn({.level = 4, .gold = 500});
    for (std::string answer :
         {"{}", R"({"user": [], "levels": [null], "user_boosters": ["x"]})", R"({"levels": []})", "only the gold"}) {
        const int before = gold();
        if (answer == "only the gold") answer = fmt::format(R"({{"user": {{"coins": {}}}}})", before + 240);
        Connection::addCoins(5);                             // the server does not know of this gold yet
        world::addAmount(myAccount()["user"], "coins", 240); // the player has bought this gold on a tablet
        answerOnce("up", answer);
        Connection::syncPlayerData();
        driver.run(2);
        syncTwice();
        EXPECT_EQ(gold(), before + 245) << answer;
    }
}

// The player uses a booster. Before the game reports this to the server, it has to upload its save. During this upload, the
// player buys gold.
TEST_F(SaveSynchronization, BoosterUsedJustBeforePurchaseIsDeductedOnce) {
    startLoggedIn({.level = 4, .gold = 500});
    world::getOrCreateItem(myAccount(), ShopListItems::BOOST_PICK).set("count", 5);
    Connection::syncPlayerData();
    driver.run(1);
    Connection::addCoins(5);
    world.forgetRequests();
    world.setServerCondition({Condition::Late, 1}, "game");
    Connection::updateBooster(ShopListItems::BOOST_PICK);
    waitForCommands("up up");
    Connection::onOrderSeedsComplete(Value::record({{"itemName", "coins_pack_100"}}));
    driver.run(8);
    EXPECT_EQ(itemCount(Connection::load(), ShopListItems::BOOST_PICK), 4) << world.requestNames("game");
    syncTwice();
    EXPECT_EQ(myPossessions(), "level 4 lives 5 gold 605 passed 3 2x4");
    EXPECT_EQ(possessionsText(myAccount()), myPossessions());
}

// The first player has bought gold. The purchase is confirmed only after a second player has logged in and used a booster.
TEST_F(SaveSynchronization, UsingBoosterDoesNotAffectOtherPlayerOnSameDevice) {
    startLoggedIn({.level = 4, .gold = 500});
    const std::string first = player.id;
    world::getOrCreateItem(myAccount(), ShopListItems::BOOST_PICK).set("count", 5);
    Connection::syncPlayerData();
    driver.run(1);
    connectToNetwork("no");
    world::addPlayer(world, {.network = "fbm", .id = "200000", .level = 4, .gold = 100});
    world::openFacebookSession(world);
    connectToNetwork("fbm");
    ASSERT_EQ(PellSocApi::network_user_id(), "200000");
    world::getOrCreateItem(accountOf("200000"), ShopListItems::BOOST_PICK).set("count", 2);
    Connection::syncPlayerData();
    driver.run(1);
    Connection::updateBooster(ShopListItems::BOOST_PICK);
    EXPECT_TRUE(Connection::onOrderSeedsComplete(Value::record({{"itemName", "coins_pack_100"}}), false, "fbm", first));
    driver.run(2);
    connectToNetwork("no");
    world::addPlayer(world, {.network = "fbm", .id = first});
    world::openFacebookSession(world);
    connectToNetwork("fbm");
    ASSERT_EQ(PellSocApi::network_user_id(), first);
    syncTwice();
    EXPECT_EQ(myPossessions(), "level 4 lives 5 gold 600 passed 3 2x5");
}

// The game reports the use of one booster twice, and the server deducts a booster for each report. So the game must give one
// booster back.
TEST_F(SaveSynchronization, BoosterIsDeductedOnceIfItsUseIsSentToServerTwice) {
    startLoggedIn({.level = 4, .gold = 500});
    world::getOrCreateItem(myAccount(), ShopListItems::BOOST_PICK).set("count", 5);
    Connection::syncPlayerData();
    driver.run(1);
    world.setServerCondition({Condition::Late, 6}, "game");
    Connection::updateBooster(ShopListItems::BOOST_PICK);
    driver.run(5.5);
    // If the first report has no response after five seconds, the game repeats the report when the player taps the next booster.
    Connection::repeatBoosterUseReport(ShopListItems::BOOST_PICK, {});
    driver.run(15);
    EXPECT_EQ(itemCount(Connection::load(), ShopListItems::BOOST_PICK), 4);
    syncTwice();
    EXPECT_EQ(itemCount(Connection::load(), ShopListItems::BOOST_PICK), 4);
}

// The servers fail in different ways while a guest logs in. Some of the accounts already have progress from another device.
TEST_F(SaveSynchronization, GuestProgressIsKeptDespiteFailedTransfer) {
    const struct {
        Condition save;
        int level, gold;
        const char* after;
    } cases[] = {{{Condition::Down}, 1, 30, "level 7 lives 5 gold 90 passed 6"},
                 {{Condition::Truncated}, 1, 30, "level 7 lives 5 gold 90 passed 6"},
                 {{Condition::InvalidResponse}, 3, 500, "level 7 lives 5 gold 560 passed 6"},
                 {{Condition::ServerError}, 9, 500, "level 9 lives 5 gold 500 passed 8"}};
    startAsGuest(7, 90);
    for (int id = 1; const auto& [save, level, gold, after] : cases) {
        world::addPlayer(world, player = {.network = "vkm", .id = std::to_string(id++), .level = level, .gold = gold});
        for (const char* const peer : {"save", "game"}) world.setServerCondition(save, peer);
        Connection::load("no")["user"].remove("uid"); // makes the next login count as the guest's first login
        connectToNetwork("vkm");
        connectToNetwork("no");
        world.setServerCondition({Condition::Up});
        connectToNetwork("vkm");
        syncTwice();
        EXPECT_EQ(myPossessions(), after);
        EXPECT_EQ(possessionsText(myAccount()), myPossessions());
        connectToNetwork("no");
        EXPECT_EQ(myPossessions(), "level 7 lives 5 gold 90 passed 6");
    }
}

TEST_F(SaveSynchronization, GoldBoughtBeforeLoggingInAgainIsKept) {
    logInWhileTheSaveServerFails();
    world.setServerCondition({Condition::Late, 2}, "game");
    Connection::onOrderSeedsComplete(Value::record({{"itemName", "coins_pack_100"}}));
    Networking::connectTo("vkm"); // logs the player in again before the server has responded to the purchase
    driver.run(20);
    syncTwice();
    EXPECT_EQ(myPossessions(), "level 7 lives 5 gold 190 passed 6") << world.requestNames("game,save");
    EXPECT_EQ(possessionsText(myAccount()), myPossessions());
}

TEST_F(SaveSynchronization, GoldBoughtOnOtherDeviceIsAddedAfterLogin) {
    logInWhileTheSaveServerFails();
    world::addAmount(myAccount()["user"], "coins", 240);
    syncTwice();
    EXPECT_EQ(myPossessions(), "level 7 lives 5 gold 330 passed 6") << world.requestNames("game,save");
}

struct GuestDataRequest : SaveSynchronization, testing::WithParamInterface<const char*> {};

TEST_P(GuestDataRequest, IsRepeatedAfterInvalidResponse) {
    startAsGuest();
    loseAnswerWithPrize();
    world.setServerCondition({Condition::Up}, "game");
    answerOnce("up", GetParam());
    Connection::sendSaveToMobServer();
    driver.run(2);
    syncTwice();
    EXPECT_EQ(gold(), 530);
}
INSTANTIATE_TEST_SUITE_P(SaveSynchronization, GuestDataRequest,
                         testing::Values("{}", R"({"error": "busy"})", R"({"user": [], "levels": [null]})", "error"));

TEST_F(SaveSynchronization, TournamentPrizeIsKeptDespiteLostServerResponses) {
    startAsGuest(1, 30);
    loseAnswerWithPrize();
    Connection::buyBoosterForSeeds(shopItem(ShopListItems::LIFE));
    driver.run(10);
    EXPECT_EQ(gold(), 1);
    syncTwice();
    EXPECT_GE(gold(), 501) << world.requestNames("game,save");
}

TEST_F(SaveSynchronization, TournamentPrizeIsKeptDespiteEmptyServerResponse) {
    startAsGuest(1, 30);
    loseAnswerWithPrize();
    std::atomic<int> asked = 0;
    world.setServerCondition({Condition::Up}, "game");
    world.setResponse("up", [&](const world::Request&) { return ++asked, world::Response{"", 200}; });
    Connection::trackEvent("x");
    driver.run(4);
    world.setResponse("up");
    syncTwice();
    EXPECT_EQ(gold(), 530) << asked << world.requestNames("game,save");
}

// The save comes from an older version of the game. That version did not store a copy of the data that the server has.
TEST_F(SaveSynchronization, GameUpdateKeepsAmuletBoughtOnOtherDevice) {
    startLoggedIn({.level = 25, .gold = 500});
    const auto now = std::int64_t(rt::wallClock());
    Value save = Connection::load();
    save["user_boosters"].push(Value::record({{"booster_id", ShopListItems::AMULET_OF_DESTRUCTION},
                                              {"user_id", player.id},
                                              {"count", 0},
                                              {"days", 0},
                                              {"buyTime", 0}}));
    std::erase_if(save["user_boosters"].items(), [](const Value& entry) {
        return entry["booster_id"].integer() == ShopListItems::AMULET_OF_DESTRUCTION && !entry.has("buyTime");
    });
    save.set("lostNetOnSoc", true);
    Value bought = world::getOrCreateItem(myAccount(), ShopListItems::AMULET_OF_DESTRUCTION);
    for (const auto& [name, value] :
         {std::pair{"count", std::int64_t(1)}, {"buyTime", now}, {"days", 604800}, {"expiresDefault", 604800}})
        bought.set(name, value);
    syncTwice();
    EXPECT_EQ(itemCount(myAccount(), ShopListItems::AMULET_OF_DESTRUCTION), 1);
    EXPECT_EQ(itemCount(Connection::load(), ShopListItems::AMULET_OF_DESTRUCTION), 1);
}

// An amulet expires on this device, and the player buys a new amulet on the tablet. The server reports wrong purchase times
// (`buyTime`) for both amulets.
TEST_F(SaveSynchronization, OfflinePlayKeepsBoostersBoughtOnOtherDevice) {
    constexpr int day = 86400, amulet = ShopListItems::AMULET_OF_DESTRUCTION, locust = ShopListItems::BOOST_LOCUST;
    startLoggedIn({.level = 30, .gold = 500});
    const std::int64_t now = world::World::now();
    const auto tell = [this](int id, int number, int days, std::int64_t bought) {
        Value entry = world::getOrCreateItem(myAccount(), id);
        for (const auto& [name, value] : {std::pair{"count", std::int64_t(number)}, {"days", days}, {"buyTime", bought}})
            entry.set(name, value);
    };
    tell(amulet, 1, 100, now - 8 * day);
    tell(locust, 3, 0, now - day);
    syncTwice();
    setOnline(false);
    Connection::updateBooster(locust);
    driver.run(1);
    Connection::emulateBoostersTimersChecking();
    ASSERT_EQ(itemCount(Connection::load(), amulet), 0);
    tell(amulet, 1, 7 * day, 0);
    tell(locust, 8, 0, now);
    setOnline(true);
    syncTwice();
    EXPECT_GT(UserBoosters::getCountById(amulet), 6 * day);
    EXPECT_GE(itemCount(Connection::load(), locust), 7);
}

TEST_F(SaveSynchronization, AmuletThatExpiredOfflineStaysExpired) {
    constexpr int amulet = ShopListItems::AMULET_OF_DESTRUCTION;
    startLoggedIn({.level = 30});
    Value entry = world::getOrCreateItem(myAccount(), amulet);
    for (const auto& [name, value] :
         {std::pair{"count", std::int64_t(1)}, {"days", 3600}, {"buyTime", world::World::now() - 601200}})
        entry.set(name, value);
    syncTwice();
    ASSERT_TRUE(UserBoosters::hasAmulet(std::to_string(amulet)));
    setOnline(false);
    Connection::addCoins(5);
    rt::setWallClock(rt::wallClock() + 7200);
    Connection::emulateBoostersTimersChecking();
    setOnline(true);
    syncTwice();
    EXPECT_EQ(itemCount(Connection::load(), amulet), 0);
    EXPECT_EQ(itemCount(myAccount(), amulet), 0);
}

// The player starts a level and logs out before the server has responded. So the game does not know whether the server has
// deducted a life.
TEST_F(SaveSynchronization, WinReturnsSpentLifeEvenIfPlayerLoggedOut) {
    startLoggedIn({.level = 12});
    // The player gets a new life in 3 seconds.
    Connection::load()["user"].set("life_time", Timestamp::serverTime() - User::DEFAULT_LIFE_REFILL_TIME + 3);
    world.setServerCondition({Condition::Late, 1}, "game");
    Connection::startLevel(Value::record());
    driver.run(0.1);
    ASSERT_EQ(myAccount()["user"]["life"].integer(), 4);
    connectToNetwork("no");
    Connection::endGame(12, 120, 0);
    connectToNetwork("fbm");
    EXPECT_EQ(myPossessions(), "level 13 lives 5 gold 30 passed 12");
}

// The player uses a booster and logs out before the game can report this to the server. The booster must not be deducted from the
// next player.
TEST_F(SaveSynchronization, BoosterUsedBeforeLogoutIsNotDeductedFromNextPlayer) {
    startLoggedIn({.level = 4, .gold = 500});
    world::getOrCreateItem(myAccount(), ShopListItems::BOOST_PICK).set("count", 5);
    Connection::syncPlayerData();
    driver.run(1);
    Connection::addCoins(5);
    answerOnce("up", "error");
    Connection::updateBooster(ShopListItems::BOOST_PICK);
    driver.run(2);
    connectToNetwork("no");
    world::addPlayer(world, {.network = "fbm", .id = "200000", .level = 4, .gold = 100});
    world::openFacebookSession(world);
    world::getOrCreateItem(accountOf("200000"), ShopListItems::BOOST_PICK).set("count", 2);
    connectToNetwork("fbm");
    ASSERT_EQ(PellSocApi::network_user_id(), "200000");
    syncTwice();
    EXPECT_EQ(myPossessions(), "level 4 lives 5 gold 100 passed 3 2x2");
}

TEST_F(SaveSynchronization, StarsFromMiniGameAreKeptIfServerIsBusy) {
    startLoggedIn({.level = 20, .gold = 500});
    Connection::getTopMinerGame();
    driver.run(2);
    myAccount()["miner"].set("playing", true);
    Connection::addCoins(5);
    answerOnce("up", R"({"error": "busy"})");
    Connection::endMinerGame(1, Value::record({{"stars", 2600}}));
    driver.run(2);
    syncTwice();
    EXPECT_EQ(myAccount()["miner"]["stars"].integer(), 2600) << world.requestNames("game");
}

// The player starts a free mini-game, and then a mini-game that costs gold. The responses to both starts are lost.
TEST_F(SaveSynchronization, GoldIsRefundedIfMiniGameStartIsNotConfirmed) {
    startLoggedIn({.level = 20, .gold = 500});
    Connection::getTopMinerGame();
    driver.run(2);
    myAccount()["miner"].set("free_games", 1);
    Connection::getTopMinerGame();
    driver.run(2);
    ASSERT_EQ(MinerManager::freeGames, 1);
    for (const int price : {0, 19}) {
        world.setResponse("start_miner_game", [this, price](const world::Request&) {
            Value account = world::account(world, "fbm", player.id);
            account["miner"].set("free_games", 0);
            world::addAmount(account["user"], "coins", -price);
            return world::Response{"", 200};
        });
        Connection::startMinerGame(1);
        driver.run(4);
    }
    world.setResponse("start_miner_game");
    syncTwice();
    EXPECT_GE(gold(), 500) << world.requestNames("game");
}

TEST_F(SaveSynchronization, UploadIsRepeatedIfServerIgnoresIt) {
    startLoggedIn({.level = 4, .gold = 500});
    for (const bool tellsOldState : {false, true}) {
        const int before = gold();
        Connection::addCoins(100);
        tellsOldState ? ignoreUploadedSaves() : ignoreUploadedSaves(world::Response::commandAnswer("{}"));
        Connection::syncPlayerData();
        driver.run(2);
        world.setResponse("up");
        syncTwice();
        EXPECT_EQ(gold(), before + 100) << (tellsOldState ? "the server responds with old data" : "the server responds with {}");
    }
}

// The response to opening the gift is lost, so only the server knows that the gift contained 200 gold.
TEST_F(SaveSynchronization, GoldFromGiftIsKeptDespiteLostResponse) {
    logInWhileTheSaveServerFails();
    world::sendGift(world, "vkm", "0", "1", Value::record({{"seeds", 200}}));
    world.setServerCondition({Condition::Truncated}, "game");
    Connection::openGift(myAccount()["gifts"][0]["r_id"].integer());
    driver.run(2);
    ASSERT_EQ(myAccount()["user"]["coins"].integer(), 290);
    syncTwice();
    EXPECT_EQ(myPossessions(), "level 7 lives 5 gold 290 passed 6") << world.requestNames("game,save");
}

TEST_F(SaveSynchronization, ValidResponseResetsRetryCounter) {
    startAsGuest();
    for (const int refusals : {2, 1}) {
        loseAnswerWithPrize();
        world.setServerCondition({Condition::Up}, "game");
        for (int i = 0; i < refusals; ++i) {
            answerOnce("up", R"({"error": "busy"})");
            Connection::sendSaveToMobServer();
            driver.run(2);
        }
        syncTwice();
    }
    EXPECT_EQ(gold(), 1030);
}

// Before an upload, the game asks for the gold in the player's account. After three responses without this number, the game
// uploads the save anyway.
TEST_F(SaveSynchronization, SaveIsUploadedEvenIfServerSendsNoGoldAmount) {
    startLoggedIn({.level = 4, .gold = 500});
    Connection::addCoins(100);
    world.setResponse("up", [this](const world::Request& request) {
        if (request.commandParameters.has("save"))
            world::account(world, "fbm", player.id)["user"].set(
                "coins", parseJson(request.commandParameters["save"].text())["user"]["coins"]);
        return world::Response::commandAnswer(R"({"user": {"level": 4}})");
    });
    for (const int known : {500, 500, 600}) {
        Connection::syncPlayerData();
        driver.run(1);
        EXPECT_EQ(myAccount()["user"]["coins"].integer(), known);
    }
    EXPECT_EQ(gold(), 600);
}

// The player buys a booster, and then buys gold. The server sells the booster, but the response is lost. The server does not know
// about the gold.
TEST_F(SaveSynchronization, LostServerResponseDoesNotRemoveBoughtGold) {
    startLoggedIn({.level = 12, .gold = 500});
    syncTwice();
    world.setServerCondition({Condition::Late, 9}, "game");
    Connection::buyBoosterForSeeds(shopItem(ShopListItems::BOOST_CAT));
    driver.run(1);
    Connection::onOrderSeedsComplete(Value::record({{"itemName", "coins_pack_100"}}));
    driver.run(20);
    syncTwice();
    EXPECT_EQ(myPossessions(), "level 12 lives 5 gold 455 passed 11 5x3");
    EXPECT_EQ(possessionsText(myAccount()), myPossessions());
}

TEST_F(SaveSynchronization, GoldIsKeptDespiteServerErrors) {
    startLoggedIn({.level = 4, .gold = 500});
    for (const char* const answer : {"{}", R"({"error": "busy"})"}) {
        const int before = gold();
        Connection::addCoins(100);
        for (const char* const command : {"up", "mobile_quest_save"}) world.setCommandAnswer(command, answer);
        for (int i = 0; i < 3; ++i) {
            Connection::syncPlayerData();
            driver.run(2);
        }
        for (const char* const command : {"up", "mobile_quest_save"}) world.setResponse(command);
        syncTwice();
        EXPECT_EQ(gold(), before + 100) << answer;
    }
}

// The server stores no uploaded save, and its response to an upload is an empty record.
TEST_F(SaveSynchronization, PurchaseSucceedsEvenIfServerIgnoresUploadedSaves) {
    startLoggedIn({.level = 12, .gold = 500});
    Connection::addCoins(100);
    ignoreUploadedSaves(world::Response::commandAnswer("{}"));
    Connection::buyBoosterForSeeds(shopItem(ShopListItems::BOOST_CAT));
    driver.run(2);
    EXPECT_TRUE(world.requestNames("game").ends_with("up up buy_booster")) << world.requestNames("game");
    world.setResponse("up");
    syncTwice();
    EXPECT_EQ(myPossessions(), "level 12 lives 5 gold 455 passed 11 5x3");
}

// The player wins the same level on two devices and gets the same free booster on both, but buys gold only on this device.
TEST_F(SaveSynchronization, WinOnOtherDeviceDoesNotRemoveBoughtGold) {
    startLoggedIn({.level = 4, .gold = 500});
    setOnline(false);
    Connection::startLevel(Value::record());
    Connection::endGame(4, 120, 0);
    Connection::onOrderSeedsComplete(Value::record({{"itemName", "coins_pack_100"}}));
    driver.run(2);
    ignoreUploadedSaves(world::Response{"", 500});
    setOnline(true);
    driver.run(3);
    world.setResponse("up");
    myAccount()["levels"].push(Value::record({{"level_id", 4}, {"score", 100}}));
    myAccount()["user"].set("level", 5);
    world::giveUnlockedBooster(myAccount(), 5);
    syncTwice();
    EXPECT_EQ(gold(), 600) << myPossessions();
}

TEST_F(SaveSynchronization, RewardsFromBothDevicesAreKept) {
    startLoggedIn({.level = 12, .gold = 500});
    answerOnce("addCoins", "error");
    Connection::sendSeeds(15); // the server refuses to add this reward, so the game adds the gold to the save
    driver.run(3);
    world::addAmount(myAccount()["user"], "coins", 15); // the player gets the same reward on another device
    syncTwice();
    EXPECT_EQ(gold(), 530);
}

// In this save from an older version of the game, `known_to_server` is a single record and not a list.
TEST_F(SaveSynchronization, PurchaseMadeOfflineBeforeGameUpdateIsStillCharged) {
    startLoggedIn({.level = 12, .gold = 500});
    setOnline(false);
    Connection::buyBoosterForSeeds(shopItem(ShopListItems::BOOST_CAT));
    driver.run(1);
    Value save = Connection::load();
    save.set("known_to_server", save["known_to_server"][0]);
    setOnline(true);
    syncTwice();
    EXPECT_EQ(myPossessions(), "level 12 lives 5 gold 355 passed 11 5x3");
}

TEST_F(SaveSynchronization, WinReturnsOneLifeEvenIfResponseIsLost) {
    startLoggedIn({.level = 12});
    myAccount()["user"].set("life", 2);
    myAccount()["user"].set("life_time", world::World::now());
    syncTwice();
    for (int i = 0; i < 2; ++i) {
        Connection::startLevel(Value::record());
        driver.run(1);
        world.setServerCondition({Condition::Truncated}, "game");
        Connection::endGame(1, 500, 0);
        driver.run(2);
        syncTwice();
    }
    EXPECT_EQ(Connection::load()["user"]["life"].integer(), 2);
}

// The player sets the clock forward to get free boosters early, uses them offline, and then goes online.
TEST_F(SaveSynchronization, EachFreeBoosterIsGivenOnce) {
    startLoggedIn({.level = 2});
    int given = 0;
    for (int i = 0; i < 2; ++i) {
        setOnline(false);
        rt::setWallClock(rt::wallClock() + 73 * 3600);
        Connection::addCoins(0);
        driver.run(2);
        for (const int id : {2, 3, 4, 5})
            for (; itemCount(Connection::load(), id) > 0; ++given) {
                Connection::updateBooster(id);
                driver.run(2);
            }
        setOnline(true);
        syncTwice();
    }
    EXPECT_EQ(given, 4);
}

// The player has used two boosters on a tablet. The save on this device still contains both boosters, because the server's
// response was truncated. The game must not add these boosters to the account again.
TEST_F(SaveSynchronization, BoosterUsedOnOtherDeviceIsNotRestored) {
    startLoggedIn({.level = 12});
    world::getOrCreateItem(myAccount(), ShopListItems::BOOST_PICK).set("count", 2);
    syncTwice();
    world::getOrCreateItem(myAccount(), ShopListItems::BOOST_PICK).set("count", 0);
    world.setServerCondition({Condition::Truncated}, "game");
    Connection::trackEvent("x");
    driver.run(2);
    syncTwice();
    EXPECT_EQ(itemCount(myAccount(), ShopListItems::BOOST_PICK), 0);
}

// If the player wins a level, they get back the life that the level has cost. On this device, the player wins levels 9 to 11
// offline. On a tablet, the player wins only level 9, and gets a life from a friend. The game must not mistake the friend's life
// for the life that the player gets back for level 11. Otherwise, the game would not upload the win of level 11.
TEST_F(SaveSynchronization, LevelsWonOfflineAreKeptDespiteWinOnOtherDevice) {
    startLoggedIn({.level = 9, .gold = 500});
    myAccount()["user"].set("life", 3);
    myAccount()["user"].set("life_time", world::World::now());
    syncTwice();
    setOnline(false);
    for (const int level : {9, 10}) {
        Connection::startLevel(Value::record());
        Connection::endGame(level, 120, 0);
    }
    winWithoutSeeingResults(11, [this] {
        myAccount()["user"].set("level", 10);
        myAccount()["user"].set("life", 4);
    });
    EXPECT_EQ(Main::player.level(), 12);
    EXPECT_EQ(myAccount()["user"]["level"].integer(), 12);
}

// On this device, the player reaches level 9 and gets a free cat booster. On a tablet, the player accepts another cat booster
// from a friend.
TEST_F(SaveSynchronization, FreeBoosterAndBoosterFromOtherDeviceAreBothKept) {
    startLoggedIn({.level = 7, .gold = 500});
    syncTwice();
    setOnline(false);
    Connection::startLevel(Value::record());
    Connection::endGame(7, 120, 0);
    winWithoutSeeingResults(8, [this] {
        myAccount()["user"].set("level", 8);
        world::giveUnlockedBooster(myAccount(), 8);
        world::getOrCreateItem(myAccount(), ShopListItems::BOOST_CAT).set("count", 1);
    });
    EXPECT_EQ(myPossessions(), "level 9 lives 5 gold 500 passed 8 4x1 5x2");
    EXPECT_EQ(possessionsText(myAccount()), myPossessions());
}

// The map must not wait for the responses to all earlier commands before it shows that the player has won the level.
TEST_F(SaveSynchronization, WinIsShownQuicklyWhileServerHangs) {
    startLoggedIn({.level = 12});
    world.setServerCondition({Condition::Late, 9}, "game");
    Connection::startLevel(Value::record());
    driver.run(10);
    for (int i = 0; i < 3; ++i) Connection::getSocialMail();
    Connection::endGame(12, 120, 0);
    driver.run(10);
    EXPECT_EQ(Main::player.level(), 13);
    driver.run(20);
    syncTwice();
    EXPECT_EQ(myPossessions(), "level 13 lives 5 gold 30 passed 12");
    EXPECT_EQ(possessionsText(myAccount()), myPossessions());
}
