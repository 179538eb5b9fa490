#include "shop/GameRun.h"

#include "data/UserBoosters.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "shop/wheel/FortuneWheel.h"
#include "shop/wheel/WheelDialog.h"
#include "social/PellSocApi.h"

using namespace hollyfen;

namespace {

constexpr double spinSeconds = 8; // duration of a spin, until the prize is shown

void openWheel(ShopTest& game) {
    game.startLoggedIn({.level = 11});
    game.goToMap();
    game.press("btnWheel", 3);
    ASSERT_EQ(game.windowNames(), "WheelDialog");
}

// Makes real money the only way to get a spin: the free spin is used up, and spins are not sold for gold.
void allowOnlyPaidSpins(world::World& world) {
    world::addPlayer(world, {.level = 11});
    world::account(world, "fbm", "100000").set("last_turn", world::World::now());
    world.serverData("wheel").set("price", 0);
}

struct WheelOfFortune : ShopTest {
    rt::Value serverWheel = world.serverData("wheel");
    WheelOfFortuneManager& manager = WheelOfFortuneManager::instance();

    const FortuneWheel& wheel() const {
        return dynamic_cast<FortuneWheel&>(*driver.find("wheel")->sharedPointer<rt::Sprite>()->childList().at(0));
    }
    std::string prizeAtThePointer() const { return wheel().prizeAtThePointer().name; }
    std::string sentValues(const std::string& command, const char* member) const {
        std::string all;
        for (const world::Request& request : world.requests("game"))
            if (request.name == command) all += request.commandParameters[std::string_view(member)].text() + " ";
        return all;
    }
};

} // namespace

TEST_F(WheelOfFortune, OpensForLoggedInPlayersAboveLevelTen) {
    startLoggedIn({.level = 10});
    goToMap();
    EXPECT_FALSE(driver.find("btnWheel")->isVisible());
    myAccount()["user"].set("level", 11);
    Connection::syncPlayerData();
    driver.run(1);
    Connection::updateWheelData();
    driver.run(3);
    EXPECT_TRUE(driver.find("btnWheel")->isVisible());

    Dialog::hideAll();
    Connection::save(rt::Value::record({{"user", Connection::load()["user"].copy()}}), PellSocApi::NO);
    MobileNetworkingManager::connectTo(PellSocApi::NO);
    driver.run(10);
    ASSERT_EQ(Main::player.level(), 11);
    EXPECT_FALSE(driver.find("btnWheel")->isVisible());
    EXPECT_TRUE(manager.prizes(WheelOfFortuneManager::Wheel::Normal).empty());
}

TEST_F(WheelOfFortune, ShowsAnErrorWhenTheServerFails) {
    startLoggedIn({.level = 11});
    goToMap();
    for (const auto fault : {world::Condition::Down, world::Condition::ServerError}) {
        world.setServerCondition({fault}, "game");
        press("btnWheel", 1);
        EXPECT_TRUE(showsText("No network connection"));
        driver.run(4);
    }
}

TEST_F(WheelOfFortune, StopsAtThePrizeChosenByTheServer) {
    openWheel(*this);
    serverWheel.set("next", 4);
    press("btnSpin", 1);
    const double freeTurn = rt::wallClock();
    EXPECT_EQ(textOf("tfCoinsAvailable") + " " + textOf("panelSeeds/tfTime"), "30 30")
        << "the prize must not be visible before the wheel stops";
    driver.run(spinSeconds);
    EXPECT_EQ(textOf("panelSeeds/tfTime"), "80");
    EXPECT_EQ(prizeAtThePointer(), "seeds_50");
    EXPECT_EQ(textOf("title") + textOf("amount"), "Gold50");
    EXPECT_EQ(Main::player.coins(), 80);
    press("btnOk");

    const std::pair<int, const char*> bought[] = {{7, "booster_5"}, {1, "booster_2"}, {3, "booster_3"}};
    for (const auto& [index, name] : bought) {
        serverWheel.set("next", index);
        press("btnGold", spinSeconds);
        EXPECT_EQ(prizeAtThePointer(), name);
        pressBack();
    }
    EXPECT_EQ(Main::player.coins(), 5);
    EXPECT_EQ(UserBoosters::getCountById(5), world::getOrCreateItem(myAccount(), 5)["count"].integer());
    Connection::sendSeeds(25);
    driver.run(2);
    myAccount()["user"].set("coins", 15); // simulates that the player has spent gold on another device
    world.setServerCondition({world::Condition::Late, 1}, "game");
    press("btnGold", 1.1);
    press("btnGold", spinSeconds); // starts a spin before the server has reported how much gold is left
    EXPECT_EQ(windowNames(), "WheelDialog") << "the gold that the server reports must not be mistaken for a prize";
    EXPECT_EQ(textOf("tfCoinsAvailable"), "15");
    world.setServerCondition({}, "game");
    press("btnGold");
    EXPECT_EQ(windowNames(), "WheelDialog BuySeedsPopup");
    pressBack();

    // One day after the free spin, the next free spin must be available, even if the player has bought other spins since then.
    rt::setWallClock(freeTurn + 86400);
    driver.run(3);
    EXPECT_NO_THROW(driver.touchPoint("btnSpin"));
}

TEST_F(WheelOfFortune, IsBlurredDuringFastRotation) {
    constexpr double sectors = 8, flashesAllowed = 3, frame = 1.0 / 60;
    openWheel(*this);
    press("btnSpin", 0);
    double fastest = 0, turns = wheel().turns();
    while (windowNames() == "WheelDialog") {
        driver.run(frame);
        const double speed = (wheel().turns() - std::exchange(turns, wheel().turns())) / frame;
        if (speed * sectors > flashesAllowed) {
            ASSERT_EQ(driver.find("blur")->alpha(), 1) << "the wheel must be blurred at " << speed << " turns per second";
        }
        fastest = std::max(fastest, speed);
    }
    EXPECT_GT(fastest, 1) << "the wheel must turn fast during a spin";
    EXPECT_EQ(driver.find("blur")->alpha(), 0);
}

TEST(WheelOfFortuneAfterRestart, FailedPaidSpinCanBeRepeated) {
    const RestartableDevice device;
    device.runGame([](GameRun& gameRun) {
        allowOnlyPaidSpins(gameRun.world);
        openWheel(gameRun);
        gameRun.world.setCommandAnswer("wheel", R"({"error": "busy", "user": {"coins": 999}})");
        gameRun.press("btnStore", 3);
        EXPECT_EQ(gameRun.finishedOrderCount(), 1);
        EXPECT_TRUE(gameRun.showsText("The wheel got stuck"));
        gameRun.world.setResponse("wheel", world::Response{"", 502});
        gameRun.press("btnSpin", 3);
        gameRun.world.setCommandAnswer("wheel", "error");
        gameRun.press("btnSpin", 3);
        EXPECT_FALSE(WheelDialog::isRoll);
        EXPECT_EQ(Main::player.coins(), 30);
    });
    device.runGame([](GameRun& gameRun) {
        openWheel(gameRun);
        gameRun.world.serverData("wheel").set("next", 0);
        gameRun.press("btnSpin", 1);
        gameRun.pressBack();
        gameRun.driver.resize(1920, 1080);
        Dialog::hideAll();
        gameRun.driver.run(spinSeconds);
        EXPECT_EQ(gameRun.windowNames(), "WheelDialog WheelOfFortunePopup");
        gameRun.world.forgetRequests();
        gameRun.press("btnOk");
        EXPECT_EQ(gameRun.world.requestNames("game"), "up");
        EXPECT_EQ(gameRun.myAccount()["user"]["coins"].integer(), 40);
        EXPECT_EQ(Main::player.coins(), 40);
        EXPECT_FALSE(WheelOfFortuneManager::haveFailedTry());
        EXPECT_NO_THROW(gameRun.driver.touchPoint("btnStore"));
    });
}

TEST_F(WheelOfFortune, PrizeIsKeptWhenTheResponseIsLost) {
    allowOnlyPaidSpins(world);
    openWheel(*this);
    serverWheel.set("next", 4);
    world.setServerCondition({world::Condition::Truncated}, "game");
    press("btnStore", 3);
    world.setServerCondition({});
    Connection::syncPlayerData();
    driver.run(1);
    EXPECT_EQ(Main::player.coins(), 80) << "the player must get the prize, because the server has already credited it";

    world.setCommandAnswer("wheel", R"({"wheel_prizes": {"free_tries": 0}})");
    press("btnSpin", 3);
    EXPECT_FALSE(WheelOfFortuneManager::haveFailedTry());
    EXPECT_NO_THROW(driver.touchPoint("btnStore"));
}

TEST_F(WheelOfFortune, PrizeIsShownAtNextSpinIfResponseWasLost) {
    openWheel(*this);
    serverWheel.set("next", 4);
    world.setServerCondition({world::Condition::Truncated}, "game");
    press("btnSpin", 3);
    EXPECT_TRUE(showsText("Connection lost"));
    world.setServerCondition({}, "game");
    press("btnSpin", spinSeconds);
    EXPECT_EQ(windowNames(), "WheelDialog WheelOfFortunePopup");
    EXPECT_EQ(Main::player.coins(), 80);
    press("btnOk");

    const struct { int next, gold, cats; } bought[] = {{4, 105, 0}, {7, 80, 1}};
    for (const auto& [next, gold, cats] : bought) {
        serverWheel.set("next", next);
        world.setServerCondition({world::Condition::Late, 8}, "game");
        driver.press("btnGold");
        driver.run(1);
        world.setServerCondition({}, "game");
        driver.run(20);
        EXPECT_EQ(windowNames(), "WheelDialog WheelOfFortunePopup");
        EXPECT_EQ(Main::player.coins(), gold);
        EXPECT_EQ(world::getOrCreateItem(myAccount(), 5)["count"].integer(), cats);
        press("btnOk");
    }
}

TEST_F(WheelOfFortune, SuperWheelCanBeSpunAfterLatePaymentConfirmation) {
    serverWheel.set("action", rt::Value::record({{"min_level", 11}}));
    startLoggedIn({.level = 11});
    goToMap();
    manager.checkWinLevel();
    driver.run(2);
    world.setServerCondition({world::Condition::Down}, "verify");
    press("btnStore");
    pressBack();
    press("btnWheel", 3);
    EXPECT_FALSE(showsText("SUPER WHEEL"));
    world.setServerCondition({}, "verify");
    leaveGameAndReturn();
    EXPECT_TRUE(showsText("SUPER WHEEL"));
    press("btnSpin", spinSeconds);
    EXPECT_TRUE(sentValues("wheel", "w_data").ends_with(R"({"action":"roll_action"} )"));
    EXPECT_EQ(windowNames(), "WheelDialog WheelOfFortunePopup");
}

TEST_F(WheelOfFortune, SpinBoughtForSuperWheelWorksOnNormalWheel) {
    allowOnlyPaidSpins(world);
    startLoggedIn({.level = 11});
    goToMap();
    for (const bool endsDuringPayment : {false, true}) {
        SCOPED_TRACE(endsDuringPayment ? "the game learns during the payment that the offer has ended"
                                       : "the game learns after the payment that the offer has ended");
        serverWheel.set("action", rt::Value::record({{"min_level", 11}}));
        Connection::updateWheelData();
        driver.run(2);
        if (endsDuringPayment) {
            // Delays the response to the request that the window sends when it opens, and later the confirmation of the payment.
            world.setServerCondition({world::Condition::Late, 3});
            serverWheel.set("action", false);
        }
        WheelDialog::getInstance().showSuperWheel();
        driver.run(2);
        serverWheel.set("action", false);
        EXPECT_TRUE(showsText("SUPER WHEEL"));
        press("btnStore", 4);
        world.setServerCondition({});
        if (!endsDuringPayment) {
            EXPECT_TRUE(showsText("This spin is paid for"));
            press("btnSpin", 0);
        }
        driver.run(spinSeconds);
        EXPECT_EQ(windowNames(), "WheelDialog WheelOfFortunePopup");
        press("btnOk");
        EXPECT_FALSE(WheelOfFortuneManager::haveFailedTry());
        EXPECT_EQ(myAccount()["paid_spins"].integer(), 0);
        pressBack();
    }
    EXPECT_EQ(finishedOrderCount(), 2);
}

TEST_F(WheelOfFortune, PaidSpinCanBeUsedAfterLatePaymentConfirmation) {
    allowOnlyPaidSpins(world);
    openWheel(*this);
    world.setServerCondition({world::Condition::Down}, "verify");
    press("btnStore");
    world.setServerCondition({}, "verify");
    leaveGameAndReturn();
    press("btnSpin", spinSeconds);
    EXPECT_EQ(windowNames(), "WheelDialog WheelOfFortunePopup");
}

TEST_F(WheelOfFortune, ShowsTimeUntilTheNextFreeSpin) {
    driver.fakeDevice.billing->isSupported = false;
    serverWheel.set("price", 0);
    serverWheel.set("action", rt::Value::record({{"min_level", 1}}));
    openWheel(*this);
    press("btnSpin", spinSeconds);
    press("btnOk");
    EXPECT_TRUE(textOf("time").starts_with("23:59:"));
    pressBack();
    manager.checkWinLevel();
    driver.run(3);
    EXPECT_EQ(windowNames(), "") << "the super wheel must not open if the device has no store";
}

TEST_F(WheelOfFortune, SuperWheelAppearsAfterSeveralLostLevels) {
    serverWheel.set("action", rt::Value::record({{"min_level", 11}, {"fails", 3}}));
    startLoggedIn({.level = 11});
    goToMap();
    const auto offered = [this] {
        driver.run(2);
        const bool open = WheelDialog::isOpen();
        if (open) pressBack();
        return open;
    };
    for (const bool first : {true, false}) {
        manager.checkWinLevel();
        EXPECT_EQ(offered(), first);
    }
    const struct {
        int level;
        bool retry, offer;
    } failures[] = {{7, false, false}, {7, false, false}, {8, false, false}, {8, false, false},
                    {8, true, false},  {8, false, true},  {8, false, false}};
    for (const auto& [level, retry, offer] : failures) {
        manager.checkFailLevel(level, retry);
        EXPECT_EQ(offered(), offer);
    }

    world.forgetRequests();
    WheelDialog::getInstance().showSuperWheel();
    driver.run(2);
    serverWheel.set("next", 4);
    press("btnStore", spinSeconds + 1);
    EXPECT_EQ(sentValues("wheel", "w_data"), R"({"action":"update_action"} {"action":"roll_action"} )");
    EXPECT_EQ(sentValues("track_event", "evt"), "wheel_promo_show wheel_promo_buy wheel_promo_vip ");
    EXPECT_TRUE(UserBoosters::hasSubscription());
}
