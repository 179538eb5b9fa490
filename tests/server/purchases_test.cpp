#include "server/AccountTest.h"

#include "app/Main.h"
#include "base/BodyEvent.h"
#include "data/UserBoosters.h"
#include "minesweeper/MinerManager.h"
#include "server/MobileNetworkingManager.h"
#include "shop/BuySeedsPopupMobile.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

#include <algorithm>

using namespace hollyfen;
using rt::Value;

namespace {

using C = Connection;
using Item = ShopListItems;
using Condition = world::Condition;
using GameServerRequests = AccountTest;
using Purchases = AccountTest;
using ServerResponses = AccountTest;
using PurchasedGold = AccountTest;

} // namespace

TEST_F(GameServerRequests, EveryCommandIsSentWithItsParameters) {
    startLoggedIn({.level = 12, .gold = 500});
    MinerManager::miner_type = "big";
    const std::pair<std::function<void()>, const char*> cases[] = {
        {[] { C::buyBoosterForSeeds(shopItem(2)); }, R"(buy_booster {"booster_id":"2"})"},
        {[] { C::buyLevelBooster(shopItem(3)); }, R"(buy_level_booster {"booster_id":"3"})"},
        {[] { C::sendSeeds(-7); }, R"(addCoins {"coins":-7})"},
        {[] { C::updateBooster(2); }, R"(update_booster {"booster_id":2})"},
        {C::updateAmulet, "send_user_booster {}"},
        {C::updateNewYearAmulet, "update_new_year_amulet {}"},
        {C::openLocation, "open_location {}"},
        {C::syncPlayerData, "up {}"},
        {C::enableEasement, "enable_user_relief {}"},
        {[] { C::trackEvent("wheel_promo_show"); }, R"(track_event {"evt":"wheel_promo_show"})"},
        {[] {
             C::save(parseJson(R"({"questsData":{}})"));
             C::questsAll();
         },
         R"(mobile_quest_save {"quest_data":"{}"})"},
        {[] { C::sendPacksCommand(parseJson(R"({"pack_data":"x"})")); }, R"(packs {"pack_data":"x"})"},
        {[] { C::sendPermissionData(parseJson(R"({"type":"friend_list"})")); },
         R"(atc=set_completed_fb_perm {"type":"friend_list"})"},
        {C::getSocialMail, "check_mail_in {}"},
        {[] { C::sendPostingToWall("quest"); }, R"(posting_to_wall {"post_name":"quest"})"},
        {[] { C::useViralHelp(12); }, R"(v_help {"level":12})"},
        {[] { C::viralActionProgress(parseJson(R"({"va_like":1})")); }, R"(v_action {"va_like":1})"},
        {C::viralActionPayOut, "v_action_pay_out {}"},
        {[] { C::friendRequest("100001", 1003, 1); },
         R"(request_friends {"uids":"100001","message":"","request_id":1003,"value":1})"},
        {[] { C::friendRequestDailyBonus("100001", 1001, 2); },
         R"(request_friend {"friend_id":"100001","request_id":1001,"value":2})"},
        {[] { C::addLock({"100001"}, C::FRIEND_ASK_3_MOVES); }, R"(addLock {"request_id":9,"to_id":"100001"})"},
        {[] { C::acceptRequest(parseJson(R"({"user_id":"100002","request_id":6,"value":1})")); },
         R"(accept {"friend_id":"100002","request_id":6,"value":1})"},
        {[] {
             C::sendGiftToFriend(parseJson(R"({"id":100})"), {"100001", "100002"});
         },
         R"(buy_gift {"gift_id":100,"uids":"100001,100002"})"},
        {[] { C::openGift(8); }, R"(open_gift {"r_id":8})"},
        {[] { C::openFreeCoinsGift(9); }, R"(open_gift {"r_id":9} accept_free_coin_gift {"r_id":9})"},
        {[] { C::accept_NY_Gift(4); }, R"(accept_ny_gift {"r_id":4})"},
        {[] { C::updateWheelData(); }, R"(wheel {"w_data":"{\"action\":\"update\"}"})"},
        {[] { C::getWheelData({}); }, "wheelData {}"},
        {[] { C::getTopMinerGame(); }, R"(top_miner_game {"miner_type":"big"})"},
        {[] { MinerManager::miner_type = "big", C::startMinerGame(2); }, R"(start_miner_game {"miner_type":"big","type":2})"},
        {[] { C::endMinerGame(1, parseJson(R"({"stars":40})")); }, R"(end_miner_game {"stars":40,"status":1})"},
        {[] { MinerManager::miner_type = "big", C::getTipMiner(); }, R"(buy_miner_help {"miner_type":"big"})"},
        {[] { C::upMinerData(); }, "miner_up {}"},
    };
    for (const auto& [send, expected] : cases) {
        world.forgetRequests();
        send();
        driver.run(0.2);
        std::string heard;
        for (const world::Request& request : world.requests("game")) {
            Value own = request.commandParameters.copy();
            for (const char* common : {"act", "user_id", "social", "ln", "time", "instance", "mob_version", "mob_platform", "sig",
                                       "udid", "advertising_id", "orvo_id"})
                own.remove(common);
            heard += (heard.empty() ? "" : " ") + request.name + " " + rt::json::write(own);
        }
        EXPECT_EQ(heard, expected);
    }
    EXPECT_FALSE(showsText("signature"));

    world.forgetRequests();
    world.setCommandAnswer("open_gift", "error");
    C::openFreeCoinsGift(9);
    driver.run(0.2);
    EXPECT_EQ(world.requestNames("game"), "open_gift")
        << "if the server refuses to open a gift, the game must not accept the gift";
}

TEST_F(GameServerRequests, MiniGameResultIsSentWhenConnectionReturns) {
    startLoggedIn({.level = 12});
    world.forgetRequests();
    driver.setNetwork(rt::NetworkAccess::Off);
    C::endMinerGame(1, parseJson(R"({"stars":40})")); // the game has not noticed yet that the connection is lost
    EXPECT_EQ(C::load()["miner_reports"].size(), 1) << "the result must be saved immediately, because the game may be killed";
    driver.run(12);
    setOnline(true);
    C::syncPlayerData();
    driver.run(1);
    EXPECT_EQ(std::ranges::count(world.requests("game"), "end_miner_game", &world::Request::name), 1);
}

TEST_F(GameServerRequests, StartingTheMiniGameCallsSuccessOrFailureCallback) {
    startLoggedIn({.level = 12});
    const std::pair<const char*, const char*> cases[] = {
        {"{}", "started "}, {R"({"error": "no games"})", "refused "}, {"error", "refused "}};
    for (const auto& [answer, outcome] : cases) {
        world.setCommandAnswer("start_miner_game", answer);
        C::startMinerGame(1, createCallback("started"), createCallback("refused"));
        driver.run(0.2);
        EXPECT_EQ(std::exchange(callbackLog, ""), outcome) << answer;
    }
    world.setCommandAnswer("top_miner_game", R"({"miner_data": {}})");
    C::getTopMinerGame(createCallback("top"));
    C::discardStartingMinesweeper();
    driver.run(0.2);
    C::getTopMinerGame(createCallback("top"));
    C::onOrderSeedsComplete(parseJson(R"({"itemName": "coins_pack_30"})"));
    EXPECT_EQ(callbackLog, "") << "a purchase must not call the callback that waits for the list of the best players";
    driver.run(0.2);
    world.setCommandAnswer("top_miner_game", "{}");
    HelperHF::CAN_SHOW_QUEST_HELPER = false; // the button on the map also clears this flag when it opens the mini-game
    C::getTopMinerGame(createCallback("no top"));
    driver.run(0.2);
    EXPECT_TRUE(HelperHF::CAN_SHOW_QUEST_HELPER);
    EXPECT_EQ(callbackLog, "top ");
    EXPECT_FALSE(MinerManager::instance().isStarting || LevelLoadingPanel::shownWithoutCook);
}

TEST_F(GameServerRequests, GoldIsRefundedIfMiniGameDoesNotStart) {
    startLoggedIn({.level = 12, .gold = 100});
    myAccount().set("miner", parseJson(R"({"free_games": 0, "next_games": 4000000000, "round_ends": 4000000000})"));
    world.setServerCondition({Condition::Truncated}, "game");
    C::startMinerGame(1, createCallback("started"), createCallback("refused"));
    driver.run(1);
    EXPECT_EQ(callbackLog, "refused ");
    EXPECT_EQ(myAccount()["user"]["coins"].integer(), 81);
    world.setServerCondition({Condition::Up}, "game");
    C::syncPlayerData();
    driver.run(1);
    EXPECT_EQ(myAccount()["user"]["coins"].integer(), 100);
    EXPECT_EQ(Main::player.coins(), 100);
}

TEST_F(GameServerRequests, GuestCanStartMiniGameWhilePreviousResultIsSent) {
    startAsGuest(12, 100);
    C::startMinerGame(1, createCallback("started"), createCallback("refused"));
    driver.run(1);
    for (const auto& [id, guest] : world.serverData("accounts")["no"].members()) guest["miner"].set("free_games", 0);
    C::endMinerGame(1, parseJson(R"({"stars":40})"));
    C::startMinerGame(1, createCallback("started"), createCallback("refused"));
    driver.run(1);
    EXPECT_EQ(callbackLog, "started started ");
    EXPECT_EQ(C::load()["user"]["coins"].integer(), 81);
}

struct PurchasePrices : AccountTest, testing::WithParamInterface<std::tuple<bool, Condition::Kind>> {};

TEST_P(PurchasePrices, AreTheSameOnlineAndOffline) {
    const auto [guest, condition] = GetParam();
    guest ? startAsGuest(12, 2000) : startLoggedIn({.level = 12, .gold = 2000});
    C::startLevel(Value::record());
    driver.run(0.2);
    world.setServerCondition({condition}, "game");
    const std::tuple<int, bool, const char*> cases[] = {
        {Item::LIFE, false, "level 12 lives 5 gold 1971 passed 11"},
        {Item::BOOST_PICK, false, "level 12 lives 5 gold 1902 passed 11 2x3"},
        {Item::BOOST_PICK, true, "level 12 lives 5 gold 1873 passed 11 2x4"},
        {Item::FIVE_MOVES, false, "level 12 lives 5 gold 1844 passed 11 2x4"},
        {Item::AMULET_OF_LIFE, false, "level 12 lives 8 gold 1545 passed 11 2x4 101x1"},
        // The first subscription costs 99 gold, the next one 299 gold.
        {Item::VIP_SUBSCRIPTION, false, "level 12 lives 8 gold 1446 passed 11 2x4 101x1 110x1"},
        {Item::VIP_SUBSCRIPTION, false, "level 12 lives 8 gold 1147 passed 11 2x4 101x1 110x1"},
        {Item::LOCATION, false, "level 13 lives 8 gold 1122 passed 11 2x4 101x1 110x1"},
    };
    for (const auto& [id, inLevel, after] : cases) {
        EXPECT_TRUE((inLevel ? C::buyLevelBooster : C::buyBoosterForSeeds)(shopItem(id), createCallback("bought"),
                                                                           createCallback("refused")));
        EXPECT_EQ(callbackLog, "");
        EXPECT_TRUE(LevelLoadingPanel::isSpinnerKeptVisible());
        driver.run(1.2);
        EXPECT_EQ(std::exchange(callbackLog, ""), "bought ") << id;
        EXPECT_EQ(myPossessions(), after);
        EXPECT_FALSE(LevelLoadingPanel::shownWithoutCook);
    }
    EXPECT_NEAR(PlayerSave::boosterEntry(C::load()["user_boosters"], Item::VIP_SUBSCRIPTION)["days"].integer(), 30 * 86400, 60);
    world.setServerCondition({Condition::Up});
    C::syncPlayerData();
    driver.run(0.2);
    EXPECT_EQ(myPossessions(), std::get<2>(std::end(cases)[-1]));
}
INSTANTIATE_TEST_SUITE_P(Purchases, PurchasePrices,
                         testing::Combine(testing::Bool(),
                                          testing::Values(Condition::Up, Condition::Down, Condition::Truncated)));

TEST_F(Purchases, SubscriptionOrAmuletPreventsLossOfLives) {
    startAsGuest(30, 500);
    for (const int endless : {Item::VIP_SUBSCRIPTION, Item::AMULET_FROZEN_HEART}) {
        C::load()["user_boosters"].clear();
        // The first lost level costs a life. Then the player buys unlimited lives, so the second lost level costs no life.
        for (const int left : {4, 4}) {
            C::startLevel(Value::record());
            C::endGame(30, 0, 1);
            EXPECT_EQ(C::load()["user"]["life"].integer(), left) << endless;
            C::emulateBuy(endless, {}, true);
        }
        C::emulateBuy(Item::LIFE, {}, true);
        driver.run(0.2);
    }
}

TEST_F(Purchases, NewYearAmuletStopsRefillingLivesAfterLogout) {
    startLoggedIn({.level = 12});
    for (const bool leaves : {false, true}) {
        C::emulateBuy(Item::AMULET_OF_NEW_YEAR, {}, true);
        C::parseResponse(parseJson(R"({"new_year_amulet_time": 120})"));
        PlayerSave::boosterEntry(UserBoosters::list(), Item::AMULET_OF_NEW_YEAR).set("days", 0);
        if (leaves) MobileNetworkingManager::connectTo(PellSocApi::NO);
        driver.run(60);
        Main::player.life = 2;
        driver.run(61);
        EXPECT_EQ(Main::player.life, leaves ? 2 : 5);
    }
}

TEST_F(Purchases, LivesRefilledDuringSleepCauseOnlyOneServerRequest) {
    startLoggedIn({.level = 12});
    C::emulateBuy(Item::AMULET_OF_NEW_YEAR, {}, true);
    C::parseResponse(parseJson(R"({"new_year_amulet_time": 120})"));
    const auto asked = [this] { return std::ranges::count(world.requests("game"), "up", &world::Request::name); };
    const auto before = asked();
    rt::app().step(rt::ticks(3 * 86'400));
    driver.run(5);
    EXPECT_GT(asked(), before);
    // The amulet refills all lives every hour, but the game must send only one request for all these refills. The game may send
    // one more request because the device has woken up.
    EXPECT_LE(asked(), before + 2);
}

TEST_F(Purchases, GoldForPendingPurchaseCannotBeSpentAgain) {
    startLoggedIn({.level = 12, .gold = 50});
    EXPECT_TRUE(C::buyLevelBooster(shopItem(Item::BOOST_PICK), createCallback("bought"), createCallback("short")));
    EXPECT_FALSE(C::buyBoosterForSeeds(shopItem(Item::LIFE), createCallback("bought"), createCallback("short")));
    EXPECT_FALSE(C::addCoins(-22));
    driver.run(1.2);
    EXPECT_EQ(callbackLog, "short bought ");
    EXPECT_EQ(myPossessions(), "level 12 lives 5 gold 21 passed 11 2x1");
    EXPECT_TRUE(C::canAfford(21));
}

TEST_F(Purchases, RefusedPurchaseCostsNothing) {
    startLoggedIn({.level = 12, .gold = 200});
    const std::tuple<const char*, const char*, const char*> cases[] = {
        // These responses are scripted, so the account at the server never changes.
        {R"({"buy_status": "no_money"})", "refused ", "gold 200 passed 11"},
        {"error", "refused ", "gold 200 passed 11"},
        {R"({"buy_status": "ok"})", "bought ", "gold 131 passed 11 2x3"},
        {R"({"buy_status": "ok", "user": {"coins": 62}, "user_boosters": [null]})", "bought ", "gold 62 passed 11 2x6"}};
    for (const auto& [answer, outcome, after] : cases) {
        world.setCommandAnswer("buy_booster", answer);
        C::buyBoosterForSeeds(shopItem(Item::BOOST_PICK), createCallback("bought"), createCallback("refused"));
        driver.run(0.2);
        EXPECT_EQ(std::exchange(callbackLog, ""), outcome) << answer;
        EXPECT_EQ(myPossessions(), std::string("level 12 lives 5 ") + after) << answer;
        EXPECT_FALSE(LevelLoadingPanel::shownWithoutCook);
    }
    world.setCommandAnswer("buy_level_booster", R"({"buy_status": "no_money"})");
    C::buyLevelBooster(shopItem(Item::BOOST_PICK), createCallback("bought"),
                       {&listener, [this] { callbackLog = LevelLoadingPanel::isSpinnerKeptVisible() ? "runs" : "over"; }});
    driver.run(0.2);
    EXPECT_EQ(std::exchange(callbackLog, ""), "over");
    for (const char* answer : {R"({"ok": "ok", "user": {"coins": 62}})", "{}", R"({"ok": "ok", "user": {"coins": 90}})"}) {
        world.setCommandAnswer("addCoins", answer);
        C::sendSeeds(10, createCallback(std::to_string(Main::player.coins())));
        driver.run(1.2);
    }
    EXPECT_EQ(callbackLog, "62 72 82 ");
    EXPECT_EQ(Main::player.coins(), 90);
}

TEST_F(Purchases, RefusedPurchaseUpdatesGoldFromServer) {
    startLoggedIn({.level = 12, .gold = 200});
    myAccount()["user"].set("coins", 20);
    C::buyBoosterForSeeds(shopItem(Item::BOOST_PICK), createCallback("bought"), createCallback("refused"));
    driver.run(1);
    EXPECT_EQ(callbackLog, "refused ");
    EXPECT_EQ(Main::player.coins(), 20);
}

TEST_F(Purchases, GuestSaveIsUploadedBeforePurchase) {
    startAsGuest(12, 200);
    C::emulateBuy(Item::BOOST_CAT, createCallback("given"), true, 2);
    driver.run(0.2);
    // These two calls change the guest's save without uploading it.
    C::updateBooster(Item::BOOST_CAT);
    C::startLevel(Value::record());
    world.forgetRequests();
    C::buyBoosterForSeeds(shopItem(Item::BOOST_PICK), createCallback("bought"));
    driver.run(0.2);
    EXPECT_EQ(world.requestNames("game,save"), "save buy_booster");
    EXPECT_EQ(myPossessions(), "level 12 lives 4 gold 131 passed 11 2x3 5x1");
    C::updateBooster(Item::BOOST_CAT);
    world.setServerCondition({Condition::Down}, "save");
    C::buyBoosterForSeeds(shopItem(Item::BOOST_PICK), createCallback("bought"));
    driver.run(0.2);
    EXPECT_EQ(myPossessions(), "level 12 lives 4 gold 62 passed 11 2x6");
    EXPECT_EQ(callbackLog, "given bought bought ");
}

TEST_F(Purchases, RefusedPurchaseByGuestChangesNothing) {
    startAsGuest(12, 200);
    for (const char* const answer : {"error", R"({"error": "busy"})"}) {
        world.setCommandAnswer("buy_booster", answer);
        C::buyBoosterForSeeds(shopItem(Item::BOOST_PICK), createCallback("bought"), createCallback("refused"));
        driver.run(0.2);
        C::sendSaveToMobServer();
        driver.run(0.2);
        EXPECT_EQ(std::exchange(callbackLog, ""), "refused ") << answer;
        EXPECT_EQ(myPossessions(), "level 12 lives 5 gold 200 passed 11") << answer;
    }
}

// The save server does not store the uploads. So its save is older than the save on the device and contains less gold.
TEST_F(Purchases, GuestCanBuyEvenIfProgressCannotBeUploaded) {
    startAsGuest(12, 200);
    C::startLevel(Value::record());
    C::endGame(12, 120, 0);
    driver.run(0.2);
    for (const world::Response& answer : {world::Response{R"({"ok": 1})", 500}, world::Response{R"({"ok": 1})"}}) {
        world.setResponse("save", answer);
        C::onOrderSeedsComplete(parseJson(R"({"itemName": "coins_pack_240"})"));
        // The player has enough gold for four purchases. The save on the server contains at most 200 gold, which is enough for
        // only two purchases.
        for (int i = 0; i < 4; ++i) {
            C::buyBoosterForSeeds(shopItem(Item::BOOST_PICK), createCallback("bought"), createCallback("refused"));
            driver.run(0.2);
        }
    }
    EXPECT_EQ(callbackLog, "bought bought bought bought bought bought bought bought ");
    EXPECT_EQ(myPossessions(), "level 13 lives 5 gold 128 passed 12 2x24");
}

TEST_F(ServerResponses, FailedPurchaseRequestDoesNotBlockLivesFromFriends) {
    startLoggedIn({.level = 12, .gold = 100});
    world::addLives(myAccount(), -2);
    for (const char* sender : {"100001", "100002"}) world::sendMail(world, "fbm", sender, player.id, 6);
    C::syncPlayerData();
    driver.run(0.2);
    world.setResponse("buy_booster", world::Response{"", 502});
    C::buyBoosterForSeeds(shopItem(Item::BOOST_PICK));
    for (const char* sender : {"100001", "100002"})
        C::acceptRequest(Value::record({{"user_id", sender}, {"request_id", 6}, {"value", 1}}));
    driver.run(0.2);
    EXPECT_EQ(myPossessions(), "level 12 lives 5 gold 31 passed 11 2x3");
    EXPECT_EQ(possessionsText(myAccount()), myPossessions());
}

TEST_F(ServerResponses, PurchasesMadeWhileWaitingForResponseAreKept) {
    startLoggedIn({.level = 12, .gold = 100});
    // The player has won two boosters and 50 gold on another device.
    world::addAmount(world::getOrCreateItem(myAccount(), Item::BOOST_PICK), "count", 2);
    world::addAmount(myAccount()["user"], "coins", 50);
    C::syncPlayerData();
    C::emulateBuy(Item::BOOST_PICK);
    C::emulateBuy(Item::AMULET_OF_TIME, {}, true);
    driver.run(0.2);
    EXPECT_EQ(myPossessions(), "level 12 lives 5 gold 81 passed 11 2x5 106x1");
    C::updateBooster(Item::BOOST_PICK); // uploads the save and uses one booster
    driver.run(1.2);
    EXPECT_EQ(myPossessions(), "level 12 lives 5 gold 81 passed 11 2x4 106x1");
    EXPECT_EQ(possessionsText(myAccount()), myPossessions());
    EXPECT_FALSE(C::load()["lostNetOnSoc"].boolean());
    C::repeatBoosterUseReport(Item::BOOST_PICK, {});
    C::syncPlayerData();
    driver.run(0.2);
    EXPECT_EQ(myPossessions(), "level 12 lives 5 gold 81 passed 11 2x4 106x1")
        << "if the use of a booster is reported twice, the player must lose only one booster";
}

TEST_F(ServerResponses, InvalidResponseDoesNotConfirmAnUpload) {
    startLoggedIn({.level = 12, .gold = 100});
    C::emulateBuy(Item::BOOST_PICK);
    for (const char* answer : {"error", R"({"error": "busy", "user": {"coins": 100}})", R"({"user": [], "levels": [null]})",
                               R"({"error": "invalid_game_version"})"}) {
        world.setCommandAnswer("up", answer);
        C::syncPlayerData();
        driver.run(0.2);
        EXPECT_TRUE(C::load()["lostNetOnSoc"].boolean()) << answer;
        EXPECT_EQ(Main::player.coins(), 31) << answer;
    }
}

TEST_F(ServerResponses, InvalidCharacterInFriendsNameIsSkipped) {
    world.setCommandAnswer("auth", R"({"user": {"coins": 77}, "friends_level": [{"user_id": "100001", "name": "\ud83c Ren)"
                                   "\xe9\"}]}");
    startLoggedIn();
    EXPECT_EQ(Main::player.coins(), 77);
}

TEST_F(PurchasedGold, IncludesBonusOnlyDuringSale) {
    world.serverData("stock").set("coins", parseJson(R"({"coins_pack_3": 20, "coins_pack_100": 20, "coins_pack_240": 20})"));
    world.serverData("stock").set("coins_time", parseJson(R"({"coins_pack_3": 100, "coins_pack_100": 0})"));
    world.serverData("stock").set("packs", parseJson(R"([{"id": "30", "count": 35}, {"id": "240", "count": "many"}])"));
    startLoggedIn({.gold = 0});
    int writes = 0;
    C::GLOBAL_DISPATCHER().on(BodyEvent::SAVE_PROGRESS, &listener, [&writes] { ++writes; });
    const std::pair<const char*, int> cases[] = {{"coins_pack_3", 120}, {"coins_pack_100", 100},       {"coins_pack_240", 260},
                                                 {"coins_pack_30", 35}, {"coins_pack_action_14", 299}, {"sell_out", 100},
                                                 {"wheel", 0},          {"coins_pack_5", 0},           {"", 0}};
    for (const auto& [product, gold] : cases) {
        const int before = Main::player.coins();
        writes = 0;
        const bool credited = C::onOrderSeedsComplete(Value::record({{"itemName", product}}));
        EXPECT_EQ(credited, gold > 0 || product == std::string("wheel")) << product;
        EXPECT_EQ(writes, int(credited)) << product;
        driver.run(0.2);
        EXPECT_EQ(Main::player.coins() - before, gold) << product;
        EXPECT_EQ(myAccount()["user"]["coins"].integer(), Main::player.coins()) << product;
    }
    EXPECT_TRUE(C::load()["have_failed_try"].boolean() && C::load()["user"]["action_seeds"].boolean());
    // The gold packs have no bonus now. In this case, the server sends an empty list instead of an empty record.
    world.serverData("stock").set("coins", Value::list());
    C::getStock();
    driver.run(0.2);
    EXPECT_EQ(BuySeedsPopupMobile::bonusGoldOf("coins_pack_3"), 0);

    const int before = Main::player.coins();
    C::onOrderSeedsComplete(parseJson(R"({"itemName": "coins_pack_100"})"), false, "vkm");
    driver.run(0.2);
    EXPECT_EQ(Main::player.coins(), before);
    EXPECT_EQ(C::load("vkm")["user"]["coins"].integer(), 130);
    EXPECT_TRUE(C::load("vkm")["lostNetOnSoc"].boolean());
}
