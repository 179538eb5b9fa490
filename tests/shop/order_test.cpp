#include "shop/GameRun.h"

#include "data/SeedPacksList.h"
#include "map/MainPanel.h"
#include "runtime/FullDisk.h"
#include "runtime/data/Log.h"
#include "runtime/store/DataStores.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "world/Modules.h"

#include <sqlite3.h>

using namespace hollyfen;

namespace {

struct GoldPurchases : ShopTest {
    rt::scripted::NativeModule& store = *driver.fakeDevice.billing;

    int paymentCount() const {
        return int(std::ranges::count(store.calls, "buy", [](const auto& call) { return call.first; }));
    }
    static int savedGold(const std::string& network) { return Connection::load(network)["user"]["coins"].integer(); }
    void logIn(const world::Player& who) {
        MobileNetworkingManager::connectTo(PellSocApi::NO);
        driver.run(10);
        world::addPlayer(world, who);
        MobileNetworkingManager::connectTo(who.network);
        driver.run(10);
        ASSERT_EQ(PellSocApi::network_user_id(), who.id);
    }
};

void killGameAtStore(GameRun& gameRun, const std::string& function, bool whenItIsDone) {
    auto& store = *gameRun.driver.fakeDevice.billing;
    store.onCall = [=, &gameRun, answer = store.onCall](const std::string& called, const rt::Value& arguments) {
        if (called == function && !whenItIsDone) gameRun.killGame();
        const rt::Value result = answer(called, arguments);
        if (called == function) gameRun.killGame();
        return result;
    };
}

} // namespace

TEST_F(GoldPurchases, GoldPackIsCreditedWithItsBonusAfterConfirmation) {
    setStock(R"({"coins": {"coins_pack_100": 20}, "coins_time": {"coins_pack_100": 100}})");
    std::string log;
    startAsGuest(5);
    rt::log::setSink([&log](rt::log::LogLevel, const std::string& line) { log += line; });
    goToGoldShop();
    EXPECT_EQ(siblingNames("coins_pack_30"), "coins_pack_1400 coins_pack_650 coins_pack_240 coins_pack_100 coins_pack_30");
    EXPECT_EQ(textOf("coins_pack_100/bonus/txt") + textOf("coins_pack_100/btnBuy/txt"), "+20$2.99");

    world.setServerCondition({world::Condition::Late, 1}, "verify");
    driver.press("coins_pack_100/btnBuy");
    driver.run(0.5);
    ASSERT_FALSE(world.serverData("orders").empty());
    EXPECT_EQ(Main::player.coins(), 30);
    rt::setWallClock(rt::wallClock() + 100); // ends the sale; the player must still get the extra gold
    EXPECT_THROW(driver.touchPoint("coins_pack_30/btnBuy"), drive::ActionError);
    driver.pressKey("back");
    EXPECT_TRUE(Dialog::topmostPopup()->onScreen());
    driver.run(3);
    EXPECT_EQ(Main::player.coins(), 150);
    EXPECT_EQ(windowNames(), "");
    EXPECT_EQ(finishedOrderCount(), 1);
    EXPECT_EQ(world.lastRequest("verify").form["social"], "no");

    world.setServerCondition({}, "verify");
    openGoldShop();
    EXPECT_FALSE(driver.find("coins_pack_100/bonus")->isVisible());
    press("coins_pack_100/btnBuy");
    EXPECT_EQ(Main::player.coins(), 250);
    rt::log::setSink({});
    EXPECT_EQ(log.find("receipt-"), log.npos);
}

TEST(GoldPurchasesAfterRestart, GoldPackIsCreditedOnce) {
    const std::pair<const char*, void (*)(GameRun&)> moments[] = {
        {"killed after the payment", [](GameRun& gameRun) { killGameAtStore(gameRun, "buy", true); }},
        {"killed after the credit, before the gold is saved",
         [](GameRun& gameRun) {
             Connection::GLOBAL_DISPATCHER().on(NetworkEvent::UPDATE_USER, rt::permanentCallbackOwner(), [&gameRun] {
                 if (Main::player.coins() > 30) gameRun.killGame();
             });
         }},
        {"killed before the order is finished at the store", [](GameRun& gameRun) { killGameAtStore(gameRun, "finish", false); }},
        {"killed after the order is finished at the store", [](GameRun& gameRun) { killGameAtStore(gameRun, "finish", true); }},
    };
    for (const auto& [moment, prepareEnd] : moments) {
        SCOPED_TRACE(moment);
        const RestartableDevice device;
        device.runGame([prepareEnd = prepareEnd](GameRun& gameRun) {
            gameRun.setStock(R"({"coins": {"coins_pack_240": 60}})");
            gameRun.startAsGuest(5);
            gameRun.goToGoldShop();
            prepareEnd(gameRun);
            gameRun.press("coins_pack_240/btnBuy");
            ADD_FAILURE() << "the game should have been killed during the purchase";
        });
        device.losePower();
        device.runGame([](GameRun& gameRun) {
            ASSERT_EQ(gameRun.world.serverData("orders").size(), 1);
            gameRun.world.serverData("stock").set("coins", rt::Value::list()); // ends the sale
            gameRun.start();
            gameRun.driver.run(5);
            gameRun.goToMap();
            EXPECT_EQ(Main::player.coins(), 330);
            EXPECT_EQ(gameRun.finishedOrderCount(), 1);

            gameRun.world.serverData("orders")["order-1"].set("finished", false); // makes the store report the order again
            gameRun.leaveGameAndReturn();
            EXPECT_EQ(Main::player.coins(), 330);
            EXPECT_EQ(gameRun.finishedOrderCount(), 1);
        });
    }
}

// A guest cancels an order for a pack that an account has ordered before. The order book must name the account again, even if the
// game is killed right after the cancellation.
TEST(GoldPurchasesAfterRestart, LatePaymentIsCreditedToItsBuyerAfterAGuestCancelled) {
    const RestartableDevice device;
    device.runGame([](GameRun& gameRun) {
        auto& store = *gameRun.driver.fakeDevice.billing;
        gameRun.startLoggedIn({.network = "vkm", .level = 5});
        gameRun.goToGoldShop();
        store.presetResults.set("buy", "silent");
        gameRun.press("coins_pack_240/btnBuy");
        const rt::Value paidLater = gameRun.world.serverData("orders")["order-1"];
        gameRun.world.serverData("orders").remove("order-1");
        gameRun.driver.run(120);
        gameRun.pressBack();
        MobileNetworkingManager::connectTo(PellSocApi::NO);
        gameRun.driver.run(10);
        store.presetResults.set("buy", "cancel");
        gameRun.openGoldShop();
        gameRun.press("coins_pack_240/btnBuy");
        ASSERT_FALSE(InAppPurchaseManger::isPurchaseRunning());
        gameRun.world.serverData("orders").set("order-1", paidLater);
    });
    device.losePower();
    device.runGame([](GameRun& gameRun) {
        gameRun.start();
        gameRun.driver.run(10);
        gameRun.goToMap();
        ASSERT_TRUE(PellSocApi::isNO());
        EXPECT_EQ(gameRun.finishedOrderCount(), 1);
        EXPECT_EQ(Main::player.coins(), 30);
        EXPECT_EQ(Connection::findAccountSave("vkm", gameRun.player.id)["user"]["coins"].integer(), 270);
    });
}

TEST_F(GoldPurchases, GoldIsCreditedOnlyAfterServerConfirmation) {
    const std::string pack = R"("product_id": "com.tk.tobrel2.coins_pack_240")";
    const world::Response answers[] = {
        {R"({"status": "ok", "order_id": "order-1", )" + pack + "}", 502},
        world::Response::page("<h1>ok</h1>"),
        {R"({"status": "ok", "order_id": "order-2", )" + pack + "}"},
        {R"({"status": "ok", "order_id": "order-1", "product_id": "com.tk.tobrel2.coins_pack_30"})"},
        {R"({"status": "invalid", "order_id": "order-1", )" + pack + "}"},
        {""},
    };
    startAsGuest(5);
    goToGoldShop();
    for (const world::Response& answer : answers) {
        SCOPED_TRACE(answer.body);
        world.setResponse("verify", answer);
        world.forgetRequests();
        // The player pays when the button is pressed for the first time. Later presses only check the same order again.
        press("coins_pack_240/btnBuy");
        EXPECT_EQ(world.requestNames("verify"), "verify");
        EXPECT_EQ(Main::player.coins(), 30);
        EXPECT_EQ(finishedOrderCount(), 0);
        EXPECT_TRUE(showsText("once it is confirmed"));
    }
    EXPECT_EQ(paymentCount(), 1);
    world.setResponse("verify");
    world.setServerCondition({world::Condition::Truncated}, "verify");
    leaveGameAndReturn();
    EXPECT_EQ(Main::player.coins(), 30);

    world.setServerCondition({}, "verify");
    driver.setNetwork(rt::NetworkAccess::Off);
    driver.run(15);
    driver.setNetwork(rt::NetworkAccess::Loopback);
    driver.run(15);
    EXPECT_EQ(Main::player.coins(), 270);
    leaveGameAndReturn();
    EXPECT_EQ(Main::player.coins(), 270);
    EXPECT_EQ(finishedOrderCount(), 1);
}

TEST_F(GoldPurchases, UnconfirmedOrderIsCheckedEveryMinute) {
    constexpr const char* pending = "once it is confirmed";
    const world::Response away{"", 503};
    startAsGuest(5);
    goToGoldShop();
    world.setResponse("verify", away);
    world.setServerCondition({world::Condition::Late, 1}, "verify");
    press("coins_pack_240/btnBuy", 0.5);
    // The store sends an empty list of unfinished orders. It has created this list before the payment, so the new order is
    // missing.
    store.dispatch("restored", rt::Value::list());
    driver.run(1);
    EXPECT_TRUE(showsText(pending));
    pressBack();
    driver.run(3);
    world.forgetRequests();
    for (int second = 0; second < 120; ++second) {
        driver.run(1);
        EXPECT_FALSE(showsText(pending)) << "the repeated checks must not show a message";
    }
    EXPECT_EQ(world.requestNames("verify"), "verify verify");
    world.setResponse("verify");
    driver.run(60);
    EXPECT_EQ(Main::player.coins(), 270);

    store.calls.clear();
    driver.run(120);
    EXPECT_TRUE(store.calls.empty()) << "the game must not call the store if there is no unfinished order";

    openGoldShop();
    world.setResponse("verify", away);
    press("coins_pack_100/btnBuy");
    pressBack();
    world.setResponse("verify");
    openGoldShop();
    EXPECT_EQ(windowNames() + " " + textOf("coinsBalance/tfCoinsAvailable"), "BuySeedsPopup 370");
    EXPECT_EQ(finishedOrderCount(), 2);
}

TEST_F(GoldPurchases, UnresponsiveStoreIsContactedAgain) {
    world.serverData("orders").set("order-1", rt::Value::record({{"order_id", "order-1"},
                                                                 {"product_id", "com.tk.tobrel2.coins_pack_240"},
                                                                 {"receipt", "of an earlier run"}}));
    store.presetResults.set("start", "silent");
    startAsGuest(5);
    goToGoldShop();
    EXPECT_TRUE(showsText("Please try again later"));
    store.presetResults.remove("start");
    driver.run(60);
    EXPECT_EQ(Main::player.coins(), 270);

    world.setServerCondition({world::Condition::Late, 1}, "verify");
    press("coins_pack_100/btnBuy", 0.5);
    // At the beginning of this test, the store did not respond to the game's calls of the function `start`. Let two responses to
    // these calls arrive now, during the next purchase.
    for (int late = 0; late < 2; ++late) store.dispatch("started");
    driver.run(3);
    EXPECT_EQ(Main::player.coins(), 370);
    EXPECT_EQ(paymentCount(), 1);
    EXPECT_EQ(finishedOrderCount(), 2);
}

TEST_F(GoldPurchases, GoldShopStaysOpenWhenEarlierOrderIsCredited) {
    startAsGuest(5);
    goToGoldShop();
    world.setServerCondition({world::Condition::Down}, "verify");
    press("coins_pack_240/btnBuy");
    store.presetResults.set("buy", "silent");
    press("coins_pack_100/btnBuy");
    world.serverData("orders").remove("order-2"); // the player has not paid for the second order yet
    world.setServerCondition({}, "verify");
    driver.run(60);
    EXPECT_EQ(Main::player.coins(), 270);
    EXPECT_TRUE(InAppPurchaseManger::isPurchaseRunning());
    EXPECT_EQ(windowNames(), "BuySeedsPopup");
}

TEST_F(GoldPurchases, TappingBuyAgainDoesNotPayTwice) {
    startAsGuest(5);
    for (const bool isListInTime : {true, false}) {
        SCOPED_TRACE(isListInTime ? "the store sends its list of unfinished orders" : "the store does not send its list");
        isListInTime ? goToGoldShop() : openGoldShop();
        world.setServerCondition({world::Condition::Down}, "verify");
        press("coins_pack_240/btnBuy");
        world.setServerCondition({world::Condition::Late, 1}, "verify");
        InAppPurchaseManger::restoreTransactions();
        driver.run(0.5);
        if (!isListInTime) store.presetResults.set("restore", "silent");
        press("coins_pack_240/btnBuy", 0.8);
        store.presetResults.remove("restore");
        driver.run(3);
        EXPECT_EQ(windowNames(), "") << "the bank must close when the gold has been credited";
        EXPECT_FALSE(InAppPurchaseManger::isPurchaseRunning());
    }
    EXPECT_EQ(Main::player.coins(), 510);
    EXPECT_EQ(paymentCount(), 2);
}

TEST_F(GoldPurchases, GoldPackIsUnavailableWhileAnotherPlayersOrderIsPending) {
    startLoggedIn({.network = "vkm", .level = 5});
    goToGoldShop();
    world.setServerCondition({world::Condition::Down}, "verify");
    press("coins_pack_240/btnBuy");
    pressBack();
    logIn({.network = "vkm", .id = "7", .level = 7});
    openGoldShop();
    press("coins_pack_240/btnBuy");
    EXPECT_TRUE(showsText("Please try again later")) << "the pack must be unavailable until the other player's order is finished";
    EXPECT_EQ(paymentCount(), 1);
    world.setServerCondition({}, "verify");
    press("coins_pack_240/btnBuy");
    EXPECT_EQ(paymentCount(), 2);
    EXPECT_EQ(Connection::findAccountSave("vkm", player.id)["user"]["coins"].integer(), 270);
    EXPECT_EQ(Main::player.coins(), 270);
}

TEST_F(GoldPurchases, GoldIsCreditedWhenDiskHasSpaceAgain) {
    startLoggedIn({.level = 5});
    goToGoldShop();
    world.setServerCondition({world::Condition::Down}, "verify");
    press("coins_pack_240/btnBuy");
    world.setServerCondition({}, "verify");
    {
        const FullDisk disk;
        leaveGameAndReturn();
        EXPECT_EQ(myAccount()["user"]["coins"].integer(), 30);
    }
    leaveGameAndReturn();
    EXPECT_EQ(myAccount()["user"]["coins"].integer(), 270);
    EXPECT_EQ(finishedOrderCount(), 1);
}

TEST_F(GoldPurchases, GoldIsCreditedToBuyerDespiteLogout) {
    startLoggedIn({.network = "vkm", .level = 5});
    goToGoldShop();
    world.setServerCondition({world::Condition::Down}, "verify");
    press("coins_pack_240/btnBuy");
    pressBack();
    for (const rt::Value begun = rt::dataStores().open("orders")["begun"]; const auto& [product, order] : begun.members()) {
        rt::Value older = order; // changes the order to the format that older versions of the game have stored
        older.set("user_id", order["owner"].text());
        older.set("bonus", 60);
        older.remove("owner");
        older.remove("gold");
    }
    MobileNetworkingManager::connectTo(PellSocApi::NO);
    driver.run(10);
    ASSERT_TRUE(PellSocApi::isNO());
    world.setServerCondition({}, "verify");
    leaveGameAndReturn();
    EXPECT_EQ(world.lastRequest("verify").form["social"] + " " + world.lastRequest("verify").form["user_id"], "vkm " + player.id);
    EXPECT_EQ(savedGold("vkm"), 330);
    EXPECT_EQ(savedGold("no"), 30);
    EXPECT_EQ(Main::player.coins(), 30);

    MobileNetworkingManager::connectTo("vkm");
    driver.run(10);
    EXPECT_EQ(Main::player.coins(), 330);
    EXPECT_EQ(myAccount()["user"]["coins"].integer(), 330);
}

TEST_F(GoldPurchases, GoldIsCreditedToBuyerDespiteAccountChange) {
    startLoggedIn({.network = "vkm", .level = 5});
    goToGoldShop();
    world.setServerCondition({world::Condition::Down}, "verify");
    press("coins_pack_240/btnBuy");
    pressBack();
    logIn({.network = "vkm", .id = "200000", .level = 7, .gold = 10});
    world.forgetRequests();
    world.setServerCondition({}, "verify");
    leaveGameAndReturn();
    EXPECT_EQ(finishedOrderCount(), 1);
    EXPECT_EQ(world.lastRequest("verify").form["user_id"], player.id);
    EXPECT_EQ(Main::player.coins(), 10);
    EXPECT_EQ(accountOf("200000")["user"]["coins"].integer(), 10);
    for (const world::Request& command : world.requests("game"))
        EXPECT_FALSE(command.commandParameters.has("save"))
            << "the second player's save must not be uploaded, because it has not changed";
    logIn(player);
    EXPECT_EQ(Main::player.coins(), 270);
    EXPECT_EQ(myAccount()["user"]["coins"].integer(), 270);
}

TEST_F(GoldPurchases, GoldIsCreditedIfFailedPaymentLaterSucceeds) {
    setStock(R"({"coins": {"coins_pack_240": 60}})");
    startLoggedIn({.network = "vkm", .level = 5});
    goToGoldShop();
    store.presetResults.set("buy", "silent");
    press("coins_pack_240/btnBuy");
    store.presetResults.set("restore", "silent");
    store.dispatch("failed", rt::Value::record({{"product_id", "com.tk.tobrel2.coins_pack_240"}}));
    EXPECT_FALSE(InAppPurchaseManger::isPurchaseRunning());
    pressBack();
    setStock(R"({"coins": []})");
    logIn({.network = "vkm", .id = "7", .level = 7});
    store.presetResults.remove("restore");
    leaveGameAndReturn();
    EXPECT_EQ(Connection::findAccountSave("vkm", player.id)["user"]["coins"].integer(), 330);
    EXPECT_EQ(Main::player.coins(), 30);
}

TEST_F(GoldPurchases, DelayedPaymentIsCreditedToItsBuyer) {
    startLoggedIn({.network = "vkm", .level = 5});
    goToGoldShop();
    store.presetResults.set("buy", "silent");
    press("coins_pack_240/btnBuy");
    const rt::Value paidLater = world.serverData("orders")["order-1"];
    world.serverData("orders").remove("order-1");
    driver.run(120);
    pressBack();
    logIn({.network = "vkm", .id = "7", .level = 7});
    store.presetResults.set("buy", "fail");
    for (int attempt = 0; attempt < 2; ++attempt) {
        openGoldShop();
        press("coins_pack_240/btnBuy");
        EXPECT_TRUE(showsText("did not go through"));
        pressBack();
    }
    world.serverData("orders").set("order-1", paidLater);
    world.setServerCondition({world::Condition::Down}, "verify");
    leaveGameAndReturn();
    EXPECT_FALSE(showsText("once it is confirmed")) << "only the buyer must be told about the pending payment";
    world.setServerCondition({}, "verify");
    leaveGameAndReturn();
    EXPECT_EQ(Connection::findAccountSave("vkm", player.id)["user"]["coins"].integer(), 270);
    EXPECT_EQ(Main::player.coins(), 30);
}

TEST_F(GoldPurchases, PlayerCanBuyAgainAfterFailedPayment) {
    startLoggedIn({.level = 5});
    goToGoldShop();
    for (const char* outcome : {"cancel", "fail"}) {
        store.presetResults.set("buy", outcome);
        press("coins_pack_30/btnBuy");
        EXPECT_EQ(showsText("did not go through"), outcome == std::string("fail"));
    }
    const auto usual = store.onCall;
    store.onCall = [usual](const std::string& function, const rt::Value& arguments) {
        return function == "buy" ? throw std::runtime_error("broken") : usual(function, arguments);
    };
    press("coins_pack_30/btnBuy");
    EXPECT_FALSE(InAppPurchaseManger::isPurchaseRunning());
    store.onCall = usual;
    driver.setNetwork(rt::NetworkAccess::Off);
    driver.run(15);
    press("coins_pack_30/btnBuy");
    EXPECT_TRUE(showsText("No network connection"));
    EXPECT_EQ(paymentCount(), 3);
    driver.setNetwork(rt::NetworkAccess::Loopback);
    driver.run(15);

    store.presetResults.set("buy", "silent");
    press("coins_pack_30/btnBuy");
    static std::string refusal;
    InAppPurchaseManger::buy(rt::Value::record({{"itemName", "coins_pack_100"}}), {},
                             [](const std::string& why) { refusal = why; });
    EXPECT_EQ(refusal, "another order is running");
    driver.run(120);
    store.presetResults.remove("buy");
    press("coins_pack_30/btnBuy");
    EXPECT_EQ(Main::player.coins(), 60) << "the delayed payment must be credited";
    EXPECT_EQ(paymentCount(), 4) << "the game must not order the pack again, because the player has already paid for it";
    EXPECT_EQ(world.serverData("orders").size(), 1);
}

TEST_F(GoldPurchases, GoldBoughtByGuestIsNotCreditedToAnotherGuest) {
    driver.fakeDevice.gameServices->presetResults.set("login", "cancel");
    startAsGuest(5);
    goToGoldShop();
    world.setServerCondition({world::Condition::Down}, "verify");
    press("coins_pack_240/btnBuy");
    pressBack();
    driver.fakeDevice.gameServices->presetResults.remove("login");
    MobileNetworkingManager::gameService->signIn();
    driver.run(1);
    for (const char* const guest : {"g100000", "another"}) {
        MobileNetworkingManager::gameService->playerId = guest;
        Connection::sendSaveToMobServer();
        driver.run(1);
        EXPECT_EQ(Connection::ownerIdOfSave(), guest);
    }
    world.setServerCondition({}, "verify");
    leaveGameAndReturn();
    EXPECT_EQ(Main::player.coins(), 30);
    EXPECT_EQ(Connection::findAccountSave("no", "g100000")["user"]["coins"].integer(), 270);
}

TEST_F(GoldPurchases, LogoutBeforeThePaymentCancelsTheOrder) {
    startLoggedIn({.network = "vkm", .level = 5});
    goToGoldShop();
    store.presetResults.set("restore", "silent");
    driver.press("coins_pack_240/btnBuy");
    driver.run(0.5);
    MobileNetworkingManager::connectTo(PellSocApi::NO);
    driver.run(1);
    store.presetResults.remove("restore");
    driver.run(5);
    ASSERT_TRUE(PellSocApi::isNO());
    EXPECT_EQ(paymentCount(), 0);
    EXPECT_FALSE(InAppPurchaseManger::isPurchaseRunning());
}

TEST_F(GoldPurchases, GoldBoughtDuringAccountChangeGoesToNewAccount) {
    startLoggedIn({.level = 12});
    goToMap();
    world::addPlayer(world, {.id = "100777", .level = 7});
    world::openFacebookSession(world);
    driver.setNetwork(rt::NetworkAccess::Off);
    driver.run(15);
    world.setServerCondition({world::Condition::Late, 1.5}, "save");
    driver.setNetwork(rt::NetworkAccess::Loopback);
    while (!NetworkChecker::isOnline()) driver.run(0.05);
    driver.run(0.5);
    Connection::buyCoinsPack(rt::Value::record({{"pack_id", "240"}}), {}, {});
    driver.run(25);
    EXPECT_EQ(Connection::ownerIdOfSave(), "100777");
    EXPECT_EQ(Main::player.coins(), 270);
    EXPECT_EQ(Connection::findAccountSave("fbm", player.id)["user"]["level"].integer(), 12);
}

TEST_F(GoldPurchases, OrderFinishedOnOtherDeviceDoesNotBlockPurchases) {
    startAsGuest(5);
    goToGoldShop();
    world.setServerCondition({world::Condition::Down}, "verify");
    press("coins_pack_240/btnBuy");
    world.setServerCondition({}, "verify");
    world.serverData("orders")["order-1"].set("finished", true);
    press("coins_pack_240/btnBuy");
    EXPECT_EQ(paymentCount(), 2);
    EXPECT_EQ(Main::player.coins(), 270);
}

TEST_F(GoldPurchases, GoldIsCreditedLaterIfSaveFileIsUnreadable) {
    sqlite3* database = nullptr;
    driver.preparations.push_back([&] {
        storeGuestProgress(40, 900);
        rt::closeDataStores();
        sqlite3_open((driver.options.storageFolder + "/stores.db").c_str(), &database);
        sqlite3_exec(database, "PRAGMA locking_mode = EXCLUSIVE; BEGIN EXCLUSIVE", nullptr, nullptr, nullptr);
    });
    world.serverData("orders").set(
        "order-1",
        rt::Value::record({{"order_id", "order-1"}, {"product_id", "com.tk.tobrel2.coins_pack_240"}, {"receipt", "receipt"}}));
    start();
    leaveGameAndReturn();
    ASSERT_EQ(Main::player.level(), 1) << "the game must not be able to read the locked save";
    sqlite3_close(database);
    Connection::sendSaveToMobServer();
    leaveGameAndReturn();
    EXPECT_EQ(savedGold("no"), 1140);
    EXPECT_EQ(finishedOrderCount(), 1);
}

TEST_F(GoldPurchases, GoldBoughtAsGuestIsCreditedToAccountAfterLogin) {
    startAsGuest(5);
    goToGoldShop();
    world.setServerCondition({world::Condition::Down}, "verify");
    press("coins_pack_240/btnBuy");
    pressBack();
    world::addPlayer(world, {.network = "vkm", .id = "7", .level = 1});
    MobileNetworkingManager::connectTo("vkm");
    driver.run(10);
    ASSERT_EQ(Main::player.level(), 5);
    world.setServerCondition({}, "verify");
    leaveGameAndReturn();
    EXPECT_EQ(Main::player.coins(), 270);
    driver.run(5);
    EXPECT_EQ(world::account(world, "vkm", "7")["user"]["coins"].integer(), 270);
}

TEST_F(GoldPurchases, PlayerReceivesShownAmountOfGold) {
    setStock(R"({"packs": [{"id": "240", "count": 300}]})");
    startAsGuest(5);
    goToGoldShop();
    EXPECT_EQ(textOf("coins_pack_240/amount"), "300");
    world.setServerCondition({world::Condition::Down}, "verify");
    press("coins_pack_240/btnBuy");
    setStock(R"({"packs": [{"id": "240", "count": 240}]})");
    leaveGameAndReturn();
    EXPECT_EQ(textOf("coins_pack_240/amount"), "240");
    world.setServerCondition({}, "verify");
    leaveGameAndReturn();
    EXPECT_EQ(Main::player.coins(), 330);
}

TEST_F(GoldPurchases, NoOrderIsPlacedIfSaleJustEnded) {
    startAsGuest(5);
    goToGoldShop();
    // The sale ends while the player holds the button. The player releases the button 0.5 s later, or at once, before the window
    // has been updated.
    for (const double seconds : {0.5, 0.0}) {
        setStock(R"({"coins": {"coins_pack_100": 20}, "coins_time": {"coins_pack_100": 100}})");
        leaveGameAndReturn();
        EXPECT_TRUE(driver.find("coins_pack_100/bonus")->isVisible());
        const rt::Point finger = driver.touchPoint("coins_pack_100/btnBuy");
        driver.hold(finger);
        rt::setWallClock(rt::wallClock() + 100);
        driver.run(seconds);
        driver.release(finger);
        driver.run(1);
        EXPECT_TRUE(world.serverData("orders").empty())
            << "no order must be placed " << seconds << " s after the end of the sale";
    }
    press("coins_pack_100/btnBuy");
    EXPECT_EQ(Main::player.coins(), 130);
}

TEST_F(GoldPurchases, VerificationRequiresASecureServerAddress) {
    const std::pair<const char*, bool> addresses[] = {
        {"https://example.org/verify", true}, {"http://127.0.0.1:80/verify", true},     {"", false},
        {"http://example.org/verify", false}, {"http://127.0.0.1.example.org/", false}, {"http://localhost@example.org/", false}};
    for (const auto& [address, isSecure] : addresses) {
        Connection::VERIFY_PURCHASE = address;
        EXPECT_EQ(PaymentVerification::isPossible(), isSecure)
            << "receipts must be sent only to secure addresses; this address: " << address;
    }
}

TEST_F(GoldPurchases, DailyOfferCanBeBoughtOnlyOnce) {
    world::addPlayer(world, {.level = 5});
    rt::setWallClock(rt::wallClock() + 15 * 86400);
    startLoggedIn({.level = 5});
    goToMap();
    press("sale_btn");
    EXPECT_EQ(textOf("amount") + " " + textOf("old_price/txt") + " " + textOf("btnBuy/txt"), "299 $9.99 $0.99");
    EXPECT_TRUE(showsText("The offer ends in 47:59:"));
    world.setServerCondition({world::Condition::Down}, "verify");
    press("btnBuy", 3);
    pressBack();
    press("sale_btn");
    world.setServerCondition({}, "verify");
    driver.run(60);
    EXPECT_EQ(windowNames(), "") << "the offer must close, because the player can buy it only once";
    EXPECT_EQ(myAccount()["user"]["coins"].integer(), 329);
    EXPECT_EQ(myAccount()["user"]["action_seeds"].integer(), 1);
    EXPECT_EQ(world.lastRequest("save").form["rewrite"], "1") << "the uploaded save must replace the server's copy";
    EXPECT_FALSE(driver.find("sale_btn")->isVisible());
}

TEST_F(GoldPurchases, DailyOfferDependsOnDaysSinceTheFirstStart) {
    const double came = rt::wallClock(), day = 86400;
    startLoggedIn({.level = 5});
    goToMap();
    EXPECT_FALSE(driver.find("sale_btn")->isVisible());
    const std::pair<double, const char*> offers[] = {
        {2.5, "100 $2.99 $1.99"}, {7.5, "100 $2.99 $0.99"}, {20.5, "499 $16.99 $0.99"}, {17 - 30 / day, "299 $9.99 $0.99"}};
    for (const auto& [days, offer] : offers) {
        rt::setWallClock(came + days * day);
        driver.run(2);
        EXPECT_EQ(windowNames(), "") << "the offer of the previous day must close";
        MainPanel::instance->updateActionButtons();
        press("sale_btn");
        EXPECT_EQ(textOf("amount") + " " + textOf("old_price/txt") + " " + textOf("btnBuy/txt"), offer);
        EXPECT_EQ(showsText("The offer ends in"), textOf("amount") == "299");
    }
    driver.run(40);
    EXPECT_EQ(windowNames(), "");
    for (const bool online : {false, true}) {
        driver.setNetwork(online ? rt::NetworkAccess::Loopback : rt::NetworkAccess::Off);
        driver.run(12);
        EXPECT_EQ(driver.find("sale_btn")->isVisible(), online);
    }
}

TEST(StorePrice, CalculatedPricesAreFormattedLikeStorePrices) {
    EXPECT_EQ((StorePrice{0.99, "0,99 €"}.formatAmount(9.99)), "9,99 €");
    EXPECT_EQ((StorePrice{1200, "¥1,200"}.formatAmount(3623.6)), "¥3624");
    EXPECT_EQ((StorePrice{75, "75 руб."}.formatAmount(227)), "227 руб.");
}
