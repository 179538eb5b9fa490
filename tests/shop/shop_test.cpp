#include "shop/GameRun.h"

#include "base/Timestamp.h"
#include "data/Actions.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "data/Userlevels.h"
#include "play/PlayedLevel.h"
#include "play/Progress.h"
#include "server/Connection.h"
#include "shop/BuySeedsPopup.h"
#include "shop/PackManager.h"
#include "shop/PurchaseProofPopUp.h"
#include "shop/ShopDialogMobile.h"
#include "toolkit/windows/LevelLoadingPanel.h"

using namespace hollyfen;

namespace {

Booster& shopItem(int id) { return *ShopListItems::getInstance().getBoosterById(id); }

// Starts the game as it is delivered: without a server and without a store.
void startOffline(ShopTest& game, std::optional<int> level, int gold = 30) {
    drive::Driver& driver = game.driver;
    driver.preparations.clear();
    if (level) driver.preparations.push_back([=] { storeGuestProgress(*level, gold); });
    driver.fakeDevice.billing->isSupported = driver.fakeDevice.gameServices->isSupported =
        driver.fakeDevice.socialNetwork->isSupported = false;
    driver.network = rt::NetworkAccess::Off;
    game.start();
}

void startTimedLevel(drive::Driver& driver) {
    rt::Value record = levelRecord(3).copy();
    record.set("type", "time");
    record.set("timeLimit", 90);
    NextScreenData param;
    param.level = record;
    Display::switchScreen(Display::GAME_SCREEN, param);
    driver.run(8);
    LevelPlayer().skipIntro();
    driver.run(3);
    LevelPlayer().makeGoodMove();
    driver.run(5);
}

int secondsLeft() { return BubbleMain::getInstance()->gameState->timeLeft(); }

struct Shop : ShopTest {};

} // namespace

TEST_F(Shop, WorksWithoutAServer) {
    startOffline(*this, 3);
    goToMap();
    press("btnShop");
    EXPECT_EQ(siblingNames("item_2"), "item_115 item_2 item_3 item_4 item_5 item_101 item_107 item_108 item_106 item_112");
    EXPECT_THROW(driver.touchPoint("item_3/btnBuy"), drive::ActionError);
    EXPECT_EQ(textOf("item_3/locked/txt"), "Level 5");

    press("item_2/btnBuy");
    EXPECT_EQ(textOf("buy_button/price_txt"), "69");
    press("buy_button");
    EXPECT_TRUE(showsText("Gold cannot be bought here.\\nFrom level 16 on you earn it with tasks on the map."));
    EXPECT_EQ(Main::player.coins(), 30);
    for (const char* open : {"ShopDialog PurchaseProofPopUp BuySeedsPopup", "ShopDialog PurchaseProofPopUp", "ShopDialog"}) {
        EXPECT_EQ(windowNames(), open);
        pressBack();
    }
    EXPECT_EQ(windowNames(), "");
    EXPECT_TRUE(Display::isMap());
}

TEST(PurchaseInLevel, DoubleTapBuysOnlyOneBooster) {
    const RestartableDevice device;
    device.runGame([](GameRun& gameRun) {
        drive::Driver& driver = gameRun.driver;
        startOffline(gameRun, 4);
        startTimedLevel(driver);
        ASSERT_LT(UserBoosters::getCountById(ShopListItems::BOOST_PICK), 1);
        ASSERT_LT(secondsLeft(), 90);
        driver.press("pick");
        const int left = secondsLeft();
        driver.run(5);
        EXPECT_EQ(secondsLeft(), left);
        EXPECT_EQ(gameRun.textOf("amount") + " " + gameRun.textOf("buy_button/price_txt"), "x1 29");

        const rt::Point button = driver.touchPoint("buy_button");
        driver.tap(button);
        driver.tap(button);
        driver.run(4);
        EXPECT_EQ(gameRun.windowNames(), "") << "the second tap must not start another purchase, which would open the bank";
        EXPECT_LT(secondsLeft(), left);
    });
    device.runGame([](GameRun& gameRun) {
        startOffline(gameRun, {});
        EXPECT_EQ(Main::player.coins(), 1);
        EXPECT_EQ(UserBoosters::getCountById(ShopListItems::BOOST_PICK), 1);
    });
}

TEST_F(Shop, GoldBoughtDuringLevelCanBeSpentImmediately) {
    startLoggedIn({.level = 17, .gold = 0});
    startTimedLevel(driver);
    press("cat");
    const int left = secondsLeft();
    press("buy_button");
    driver.press("coins_pack_650/btnBuy");
    leaveGameAndReturn(); // simulates that the player returns from the store's payment screen
    EXPECT_EQ(windowNames(), "PurchaseProofPopUp");
    EXPECT_EQ(textOf("tfCoinsAvailable"), "650");
    EXPECT_EQ(secondsLeft(), left);
    press("buy_button", 4);
    EXPECT_EQ(myAccount()["user"]["coins"].integer(), 650 - 59);
    EXPECT_LT(secondsLeft(), left);

    PurchaseProofPopUp::getInstance().askToBuy(shopItem(ShopListItems::AMULET_OF_LIFE), {});
    driver.run(2);
    press("buy_button", 3);
    EXPECT_EQ(Main::player.max_life, 8) << "the player must be able to buy an amulet during a level";
}

TEST_F(Shop, AllOpenWindowsShowRefundedGold) {
    startAsGuest(17, 100);
    goToMap();
    press("btnShop");
    press("item_2/btnBuy");
    BuySeedsPopup::instance().show();
    driver.run(2);
    world.serverData("refunds").set("guest", 40);
    Connection::requestRefund();
    driver.run(1);
    EXPECT_EQ(windowNames(), "ShopDialog PurchaseProofPopUp BuySeedsPopup");
    for (const auto& window : Dialog::createdDialogs()) {
        const auto& plate = window->getChild<Container>("coinsBalance").getChild<Container>("line");
        EXPECT_EQ(plate.getChild<rt::Text>("tfCoinsAvailable").text(), "140");
    }
}

TEST_F(Shop, LevelTimerPausesWhileGoldShopIsOpen) {
    startOffline(*this, 4);
    startTimedLevel(driver);
    for (int visit = 0; visit < 2; ++visit) {
        const int left = secondsLeft();
        BuySeedsPopup::getInstance().show();
        driver.run(4);
        EXPECT_EQ(secondsLeft(), left);
        pressBack();
        driver.run(3);
        EXPECT_LT(secondsLeft(), left);
    }
}

TEST_F(Shop, ConfirmationDialogCallsItsCloseCallbackOnce) {
    startOffline(*this, 9, 500);
    static std::string heard;
    const auto ask = [](int id) {
        PurchaseProofPopUp::getInstance().askToBuy(
            shopItem(id), [] { heard += "bought "; }, [] { heard += "closed "; });
    };
    LevelLoadingPanel::onScreen = true;
    ask(2);
    LevelLoadingPanel::onScreen = false;
    EXPECT_EQ(std::exchange(heard, {}), "closed ");
    EXPECT_FALSE(PurchaseProofPopUp::existingInstance());

    ask(2);
    ask(3);
    driver.run(2);
    driver.resize(1920, 1080);
    driver.run(2);
    EXPECT_EQ(std::exchange(heard, {}), "closed ") << "only the second request must be reported as closed";
    press("buy_button");
    EXPECT_EQ(std::exchange(heard, {}), "bought closed ");
    EXPECT_EQ(Main::player.coins(), 500 - 69);

    PurchaseProofPopUp::getInstance().buyQuest({3, 40, "quest_dialog_cat"}, [] { heard += "skipped"; });
    driver.run(2);
    EXPECT_TRUE(showsText("Flying flowers"));
    EXPECT_EQ(textOf("buy_button/price_txt"), "40");
    press("buy_button");
    EXPECT_EQ(heard + windowNames(), "skipped");
}

TEST_F(Shop, PlayerPaysTheShownSalePrice) {
    setStock(R"({"booster": [{"booster_id": 2, "type": 1, "new_price": 40, "discount": 42, "date_to": 120, "id_": 7},
                             {"booster_id": 3, "type": 1, "new_price": 60, "discount": 50, "date_to": 900, "id_": 8},
                             {"booster_id": 112, "type": 2, "new_price": 99, "discount": 50, "date_to": 900, "id_": 9}, "x"]})");
    startLoggedIn({.level = 9, .gold = 200});
    driver.run(3);
    ASSERT_EQ(windowNames(), "ActionDialogMobile");
    EXPECT_EQ(siblingNames("item_2"), "item_3 item_2") << "the window must not show the amulet, because it is still locked";
    EXPECT_EQ(textOf("item_2/discount/txt"), "-42%");
    press("item_2/btnBuy");
    press("buy_button");
    EXPECT_EQ(myAccount()["user"]["coins"].integer(), 160);
    EXPECT_EQ(textOf("tfCoinsAvailable"), "160");
    EXPECT_EQ(textOf("item_2/owned/txt"), std::to_string(world::getOrCreateItem(myAccount(), 2)["count"].integer()));

    press("item_2/btnBuy", 120);
    press("buy_button");
    EXPECT_EQ(Main::player.coins(), 160) << "the player must not pay more than the shown price";
    EXPECT_EQ(textOf("buy_button/price_txt"), "69");
    EXPECT_EQ(ShopDialogMobile::sales().size(), 2);
    press("close_button");
    EXPECT_EQ(siblingNames("item_3"), "item_3") << "the window must not show items whose sale has ended";
    ShopDialogMobile::setSales(*rt::json::parse(R"([{"booster_id": 3, "new_price": 50}])"));
    EXPECT_EQ(textOf("item_3/btnBuy/price_txt"), "50");
    ShopDialogMobile::setSales(rt::Value::list());
    driver.run(1);
    EXPECT_EQ(windowNames(), "");
}

TEST_F(Shop, PurchaseAnimationContinuesAfterATapOnTheList) {
    startOffline(*this, 40, 500);
    goToMap();
    press("btnShop");
    const rt::Point title = driver.touchPoint("item_5/title");
    driver.swipe(title, title - rt::Point{0, 100}); // scrolls until the first row of items is no longer visible
    press("item_5/btnBuy");
    press("buy_button", 0.75);
    driver.tap(driver.touchPoint("item_5/title"));
    const std::string list = driver.objectTree("list");
    EXPECT_NE(list.find("Batch"), std::string::npos) << "the stars must still be visible";
    EXPECT_EQ(list.find("hidden untouchable"), std::string::npos);
}

TEST_F(Shop, SalePriceDoesNotApplyInLevels) {
    startOffline(*this, 9, 500);
    ShopDialogMobile::setSales(rt::json::parse(R"([
        {"booster_id": 2, "type": 1, "new_price": 20}, {"booster_id": 2, "type": 1, "new_price": 50},
        {"booster_id": 3, "type": 1, "new_price": 90}, {"booster_id": 3, "type": 2, "new_price": 70},
        {"booster_id": 4, "type": 1, "new_price": 0}, {"booster_id": 5, "type": 1, "new_price": -5},
        {"booster_id": 110, "type": 1, "new_price": 10}])")
                                   .value());
    const std::tuple<int, bool, int> prices[] = {{2, false, 20},  {2, true, 29},    {3, false, 90},  {4, false, 95},
                                                 {5, false, 145}, {110, false, 99}, {110, false, 10}};
    for (const auto& [id, inLevel, price] : prices) {
        const int before = Main::player.coins();
        SCOPED_TRACE(id);
        EXPECT_EQ(Connection::priceOf(shopItem(id), inLevel), price);
        (inLevel ? Connection::buyLevelBooster : Connection::buyBoosterForSeeds)(shopItem(id).shared_from_this(), {}, {});
        driver.run(0.1);
        EXPECT_EQ(before - Main::player.coins(), price);
    }
}

TEST_F(Shop, SpecialOfferPriceReplacesTheUsualPrice) {
    startOffline(*this, 30, 500);
    goToMap();
    rt::Value actions = rt::json::parse(R"([{"boosters": [{"id": "3", "name": "locust", "type": "booster", "price": 119,
        "discount_price": 50, "discount_count": 5, "discount": 60, "is_new": true},
        {"id": "4", "name": "plus1", "type": "booster", "discount_price": 20},
        {"id": "5", "name": "cat", "type": "booster", "count": 4}]}])")
                            .value();
    actions[0].set("end_date", Timestamp::serverTime() + 600);
    Actions::setActions(actions);
    press("btnShop");
    EXPECT_EQ(siblingNames("item_2"), "item_115 item_2 item_3 item_4 item_5 item_101 item_107 item_108 item_106 item_112");
    const rt::DisplayObject* const card = driver.find("item_5");
    driver.run(2);
    EXPECT_EQ(driver.find("item_5"), card) << "the list must not be rebuilt, or it would lose its scroll position";
    const int locusts = std::max(0, UserBoosters::getCountById(3));
    const int plusOnes = std::max(0, UserBoosters::getCountById(4));
    for (const char* card : {"item_3/btnBuy", "item_107/btnBuy", "item_4/btnBuy"}) {
        press(card);
        press("buy_button");
    }
    EXPECT_EQ(Main::player.coins(), 500 - 50 - 129 - 20);
    EXPECT_EQ(UserBoosters::getCountById(3), locusts + 5);
    EXPECT_EQ(UserBoosters::getCountById(4), plusOnes + 3)
        << "an offer without a count must contain the usual number of boosters";
    EXPECT_THROW(driver.touchPoint("item_107/btnBuy"), drive::ActionError);
    EXPECT_TRUE(textOf("item_107/active/txt").starts_with("7 d") || textOf("item_107/active/txt").starts_with("6 d 23"));

    press("item_4/btnBuy", 600);
    press("buy_button");
    EXPECT_EQ(textOf("buy_button/price_txt"), "95") << "the usual price must be shown after the offer has ended";
    pressBack();
    EXPECT_EQ(textOf("item_4/btnBuy/price_txt") + textOf("item_3/btnBuy/price_txt"), "95119");
    EXPECT_EQ(Main::player.coins(), 500 - 50 - 129 - 20);
}

TEST_F(Shop, PlayerIsNotChargedIfOfferNowContainsFewerBoosters) {
    startOffline(*this, 30, 500);
    rt::Value cats = rt::json::parse(R"({"id": "5", "name": "cat", "type": "booster", "price": 145, "count": 3,
                                         "discount_price": 145, "discount_count": 5})")
                         .value();
    cats.set("end_date", Timestamp::serverTime() + 10);
    const auto offer = std::make_shared<Booster>(cats);
    PurchaseProofPopUp::getInstance().askToBuy(*offer, {});
    driver.run(20);
    EXPECT_EQ(textOf("amount"), "x5");
    press("buy_button");
    EXPECT_EQ(textOf("amount"), "x3");
    EXPECT_EQ(Main::player.coins(), 500);
}

TEST_F(Shop, ConfigurationCanDisableStatisticsAboutDiscountPacks) {
    startLoggedIn({.level = 9});
    for (const bool on : {false, true}) {
        Connection::IS_PACKS_ENABLE = on;
        world.forgetRequests();
        PackManager::instance().update_pack_status("FailsCount", 5);
        PackManager::saveUserActions("pack_40");
        PackManager::saveUserActions("pack_40");
        driver.run(1);
        EXPECT_EQ(world.requestNames("game"), on ? "packs packs" : "");
        EXPECT_EQ(PackManager::isBuyPack40, on);
    }
    EXPECT_EQ(Userlevels::getLevelById(5)["pack_data"].text(), R"({"FailsCount":2})");
}
