#include "shop/ShopTest.h"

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

Booster& item(int id) { return *ShopListItems::getInstance().getBoosterById(id); }

struct Shop : ShopTest {
    // As the game comes: no server and no store.
    void startAlone(int level, int gold = 30) {
        driver.preparations = {[=] { storeGuestProgress(level, gold); }};
        driver.devices.billing->present = driver.devices.gameServices->present = driver.devices.social->present = false;
        driver.network = rt::Network::Off;
        start();
    }
    void startTimedLevel() {
        rt::Value record = levelRecord(3).copy();
        record.set("type", "time");
        record.set("timeLimit", 90);
        ScreenParam param;
        param.level = record;
        Display::switchScreen(Display::GAME_SCREEN, param);
        driver.run(8);
        LevelPlayer().skipIntro();
        driver.run(3);
        LevelPlayer().makeGoodMove();
        driver.run(5);
    }
    static int secondsLeft() { return BubbleMain::getInstance()->gdata->timeLeft(); }
};

} // namespace

TEST_F(Shop, WithoutAnyServerItSellsWhatTheGoldAllowsAndTheBankSaysWhyThereIsNoMore) {
    startAlone(3);
    toMap();
    press("btnShop");
    EXPECT_EQ(siblingsOf("item_2"), "item_115 item_2 item_3 item_4 item_5 item_101 item_107 item_108 item_106 item_112");
    EXPECT_THROW(driver.at("item_3/btnBuy"), drive::Refusal);
    EXPECT_EQ(textOf("item_3/locked/txt"), "Level 5");

    press("item_2/btnBuy");
    EXPECT_EQ(textOf("buy_button/price_txt"), "69");
    press("buy_button");
    EXPECT_TRUE(shows("Gold cannot be bought here"));
    EXPECT_EQ(Main::player.coins(), 30);
    for (const char* open : {"ShopDialog PurchaseProofPopUp BuySeedsPopup", "ShopDialog PurchaseProofPopUp", "ShopDialog"}) {
        EXPECT_EQ(windows(), open);
        back();
    }
    EXPECT_EQ(windows(), "");
    EXPECT_TRUE(Display::isMap());
}

TEST_F(Shop, InALevelOnePieceIsSoldOnceWhileTheClockStands) {
    startAlone(4);
    startTimedLevel();
    ASSERT_LT(UserBoosters::getCountById(ShopListItems::BOOST_PICK), 1);
    ASSERT_LT(secondsLeft(), 90);
    driver.press("pick");
    const int left = secondsLeft();
    driver.run(5);
    EXPECT_EQ(secondsLeft(), left);
    EXPECT_EQ(textOf("amount"), "x1");
    EXPECT_EQ(textOf("buy_button/price_txt"), "29");

    Main::player.setCoins(60); // so that nothing but the window stands in the way of a second one
    const rt::Point button = driver.at("buy_button");
    driver.tap(button);
    driver.tap(button);
    driver.run(4);
    EXPECT_LT(secondsLeft(), left);
    driver.quit();
    start();
    EXPECT_EQ(Main::player.coins(), 1);
    EXPECT_EQ(UserBoosters::getCountById(ShopListItems::BOOST_PICK), 1);
}

TEST_F(Shop, TheBankHaltsARunningCountdownUntilItCloses) {
    startAlone(4);
    startTimedLevel();
    for (int visit = 0; visit < 2; ++visit) {
        const int left = secondsLeft();
        BuySeedsPopup::getInstance().show();
        driver.run(4);
        EXPECT_EQ(secondsLeft(), left);
        back();
        driver.run(3);
        EXPECT_LT(secondsLeft(), left);
    }
}

TEST_F(Shop, TheConfirmationReportsItsEndOnceHoweverItEnds) {
    startAlone(9, 500);
    static std::string heard;
    const auto ask = [](int id) {
        PurchaseProofPopUp::getInstance().proof(item(id), [] { heard += "bought "; }, [] { heard += "closed "; });
    };
    LevelLoadingPanel::onScreen = true;
    ask(2);
    LevelLoadingPanel::onScreen = false;
    EXPECT_EQ(std::exchange(heard, {}), "closed ");
    EXPECT_FALSE(PurchaseProofPopUp::existing());

    ask(2);
    ask(3);
    driver.run(2);
    driver.resize(1920, 1080);
    driver.run(2);
    EXPECT_EQ(std::exchange(heard, {}), "closed ") << "the second one";
    press("buy_button");
    EXPECT_EQ(std::exchange(heard, {}), "bought closed ");
    EXPECT_EQ(Main::player.coins(), 500 - 69);

    PurchaseProofPopUp::getInstance().buyQuest({3, 40, "quest_dialog_cat"}, [] { heard += "skipped"; });
    driver.run(2);
    EXPECT_TRUE(shows("Flying flowers"));
    EXPECT_EQ(textOf("buy_button/price_txt"), "40");
    press("buy_button");
    EXPECT_EQ(heard + windows(), "skipped");
}

TEST_F(Shop, ASaleIsShownOnTheMenuChargedAsShownAndEnds) {
    setStock(R"({"booster": [{"booster_id": 2, "type": 1, "new_price": 40, "discount": 42, "date_to": 120, "id_": 7},
                             {"booster_id": 3, "type": 1, "new_price": 60, "discount": 50, "date_to": 900, "id_": 8},
                             {"booster_id": 112, "type": 2, "new_price": 99, "discount": 50, "date_to": 900, "id_": 9}, "x"]})");
    startLoggedIn({.level = 9, .gold = 200});
    driver.run(3);
    ASSERT_EQ(windows(), "ActionDialogMobile");
    EXPECT_EQ(siblingsOf("item_2"), "item_3 item_2") << "the amulet is locked";
    EXPECT_EQ(textOf("item_2/discount/txt"), "-42%");
    press("item_2/btnBuy");
    press("buy_button");
    EXPECT_EQ(me()["user"]["coins"].integer(), 160);
    EXPECT_EQ(textOf("tfCoinsAvailable"), "160");
    EXPECT_EQ(textOf("item_2/owned/txt"), std::to_string(world::itemOf(me(), 2)["count"].integer()));

    press("item_2/btnBuy", 120);
    press("buy_button");
    EXPECT_EQ(Main::player.coins(), 160) << "the price has risen since he saw it";
    EXPECT_EQ(textOf("buy_button/price_txt"), "69");
    EXPECT_EQ(ShopDialogMobile::stock().size(), 2);
}

TEST_F(Shop, AnActionReplacesThePlainCardAndAnOwnedAmuletTellsItsTime) {
    startAlone(30, 500);
    toMap();
    rt::Value actions = rt::json::parse(R"([{"boosters": [{"id": "3", "name": "locust", "type": "booster", "price": 119,
        "discount_price": 50, "discount_count": 5, "discount": 60, "is_new": true}]}])").value();
    actions[0].set("end_date", Timestamp::time() + 600);
    Actions::setActions(actions);
    press("btnShop");
    EXPECT_EQ(siblingsOf("item_2"), "item_115 item_2 item_3 item_4 item_5 item_101 item_107 item_108 item_106 item_112");
    const int locusts = std::max(0, UserBoosters::getCountById(3));
    for (const char* card : {"item_3/btnBuy", "item_107/btnBuy"}) {
        press(card);
        press("buy_button");
    }
    EXPECT_EQ(Main::player.coins(), 500 - 50 - 129);
    EXPECT_EQ(UserBoosters::getCountById(3), locusts + 5);
    EXPECT_THROW(driver.at("item_107/btnBuy"), drive::Refusal);
    EXPECT_TRUE(textOf("item_107/active/txt").starts_with("7 d") || textOf("item_107/active/txt").starts_with("6 d 23"));
}

TEST_F(Shop, TheServerHearsOfPacksOnlyWhereTheyAreSwitchedOn) {
    startLoggedIn({.level = 9});
    for (const bool on : {false, true}) {
        Connection::IS_PACKS_ENABLE = on;
        world.forgetRequests();
        PackManager::instance().update_pack_status("FailsCount", 5);
        PackManager::saveUserActions("pack_40");
        PackManager::saveUserActions("pack_40");
        driver.run(1);
        EXPECT_EQ(world.heard("game"), on ? "packs packs" : "");
        EXPECT_EQ(PackManager::isBuyPack40, on);
    }
    EXPECT_EQ(Userlevels::getLevelById(5)["pack_data"].text(), R"({"FailsCount":2})");
}
