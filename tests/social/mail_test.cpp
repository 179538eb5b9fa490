#include "quests/QuestTest.h"

#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "data/Actions.h"
#include "data/UserBoosters.h"
#include "data/UserLock.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/QuitLevelDialog.h"
#include "level/dialogs/RetryLevelDialog.h"
#include "server/Connection.h"
#include "shop/ActionDialogMobile.h"
#include "shop/BuySeedsPopupMobile.h"
#include "shop/ShopDialogMobile.h"
#include "social/FriendsLock.h"
#include "social/PellSocApi.h"
#include "social/mail/FacebookPublishActionsPermissionDialog.h"
#include "social/mail/FacebookUserFriendsPermissionDialog.h"
#include "social/mail/GiftContentDialog.h"
#include "social/mail/InviteRequestDialogMobile.h"
#include "social/mail/MailDialog.h"
#include "social/mail/PostingManager.h"
#include "social/mail/SendAskLifeRequestDialog.h"
#include "social/mail/SendOpenLocationRequestDialog.h"
#include "social/mail/UserMail.h"

using namespace hollyfen;
using rt::Value;

namespace {

constexpr int lifeRequest = Connection::FRIEND_REQUEST_LIFE, lifeGift = Connection::FRIEND_REQUEST_SEND_LIFE;
using PublishDialog = FacebookPublishActionsPermissionDialog;

struct FriendsTest : QuestTest {
    FriendsTest() {
        Value analytics = world.serverSettings()["analytics"];
        analytics.set("collector", world.url("/collect/events/"));
        analytics.set("api_key", "0123456789abcdef0123456789abcdef");
        analytics["partner"].set("test", world.url("/collect/partner/test"));
    }
    void tap(const std::string& path, double seconds = 0.5) {
        driver.press(path);
        driver.run(seconds);
    }
    template <class Window>
    void openWindow() {
        Window::getInstance().show();
        waitForWindow<Window>();
    }
    void goOffline() {
        driver.setNetwork(rt::NetworkAccess::Off);
        driver.run(12); // wait until the message about the lost connection has appeared and disappeared
    }
    // Returns the names of all rows in the window's list, with a space after each name.
    std::string rowNames() const {
        std::string names;
        const auto& holder =
            dynamic_cast<const rt::Sprite&>(*dynamic_cast<const rt::Sprite&>(*driver.find("list")).childList().back());
        for (const rt::DisplayObjectPtr& row : holder.childList()) names += row->name() + " ";
        return names;
    }
    std::vector<Value> sentCommands(const std::string& command) const {
        std::vector<Value> records;
        for (const world::Request& request : world.requests("game"))
            if (request.name == command) records.push_back(request.commandParameters);
        return records;
    }
    long analyticsReportCount(const std::string& peer, const std::string& part) const {
        return std::ranges::count_if(world.requests(peer), [&](const world::Request& request) {
            return request.path.ends_with(part) || request.query["event"] == part;
        });
    }
    rt::scripted::NativeModule& facebook() { return *driver.fakeDevice.socialNetwork; }
    std::vector<Value> facebookCalls(const std::string& function) {
        std::vector<Value> all;
        for (const auto& [name, arguments] : facebook().calls)
            if (name == function) all.push_back(arguments);
        return all;
    }
};

struct FriendSelection : FriendsTest {};

struct Mail : FriendsTest {
    void receiveMail(const std::string& from, int type) { world::sendMail(world, player.network, from, player.id, type); }
    void openMail() {
        goToMap();
        driver.press("btnMail");
        waitForWindow<MailDialog>();
    }
};

struct SocialPosts : FriendsTest {
    void shareResult() {
        const auto record = std::make_shared<Game>(Value::record({{"level", levelRecord(11)}}));
        record->score = 215;
        LevelCompletedResultsDialog::getInstance().showAtEnd(0, record);
        press<LevelCompletedResultsDialog>("btnShare");
    }
    void revokePermission(const char* permission) { world.serverData("facebook")["permissions"].remove(permission); }
};

struct PostsAndInvitations : SocialPosts, testing::WithParamInterface<const char*> {};

} // namespace

TEST_F(FriendSelection, FriendsAlreadyAskedForLifeAreNotListed) {
    startLoggedIn({.level = 12, .friends = 5});
    FriendsLock::instance().addToLock("100002", lifeRequest);
    UserLock::instance().setList(
        Value::list({Value::record({{"user_id", "100004"}, {"friend_id", player.id}, {"request_id", lifeGift}})}));
    goToMap();
    world.setServerCondition({world::Condition::Down}, "game");
    openWindow<SendAskLifeRequestDialog>();
    tap("all");
    tap("btnSend", 1);
    EXPECT_TRUE(showsText(LangManager::get("no_conn_label")));
    driver.run(4);
    world.setServerCondition({}, "game");
    world.forgetRequests();

    openWindow<SendAskLifeRequestDialog>();
    EXPECT_EQ(rowNames(), "friend_100001 friend_100003 friend_100005 ")
        << "the friends must still be listed, because the first request to them has failed";
    tap("btnSend");
    EXPECT_TRUE(SendAskLifeRequestDialog::isOnScreen()) << "the window must stay open if no friend is selected";

    tap("all");
    driver.resize(1920, 1080); // after the screen has been rotated, the friends must still be selected
    driver.run(2);
    const rt::Point send = driver.touchPoint("btnSend");
    driver.tap(send);
    driver.tap(send);
    driver.run(1);
    ASSERT_EQ(sentCommands("request_friends").size(), 1u);
    EXPECT_EQ(sentCommands("request_friends")[0]["uids"].text(), "100001,100003,100005");
    EXPECT_EQ(sentCommands("request_friends")[0]["request_id"].integer(), lifeRequest);
    EXPECT_TRUE(showsText("Request sent"));
    driver.run(4);
    EXPECT_FALSE(showsText("Request sent")) << "there must be one message for all friends together, not one for each friend";

    openWindow<SendAskLifeRequestDialog>();
    EXPECT_TRUE(showsText("There is nobody to ask"));
}

TEST_F(FriendSelection, RequestToUnlockLocationContainsPlayersLevel) {
    startLoggedIn({.level = 12, .friends = 20});
    goToMap();
    openWindow<SendOpenLocationRequestDialog>();
    tap("friend_100002");
    // This swipe scrolls the list, and must not select a friend.
    driver.swipe(driver.touchPoint("friend_100004"), driver.touchPoint("friend_100001"));
    driver.run(1);
    tap("btnSend", 2);
    EXPECT_EQ(world.lastRequest("request_friends").commandParameters["uids"].text(), "100002");
    EXPECT_EQ(world.lastRequest("request_friends").commandParameters["value"].integer(), 12);

    openWindow<SendOpenLocationRequestDialog>();
    EXPECT_FALSE(driver.find("list/friend_100002"));
    tap("list/friend_100001");
    goOffline();
    tap("btnSend", 1);
    EXPECT_TRUE(SendOpenLocationRequestDialog::isOnScreen() && showsText(LangManager::get("no_conn_label")));
    EXPECT_FALSE(FriendsLock::instance().isLocked("100001", Connection::FRIEND_REQUEST_UNLOCK));
}

TEST_F(FriendSelection, FacebookInvitationsAreSentInGroupsOfThirty) {
    startLoggedIn({.level = 12, .invitableFriends = 65});
    goToMap();
    openWindow<InviteRequestDialogMobile>();
    std::vector<Value> held; // the arguments of each Facebook dialog that has opened; the test closes these dialogs itself
    const auto module = facebook().onCall;
    facebook().onCall = [&](const std::string& function, const Value& arguments) {
        if (function != "showRequestDialog") return module(function, arguments);
        held.push_back(arguments);
        return Value();
    };
    tap("all");
    tap("btnSend", 2);
    for (std::size_t chunk = 0; const std::size_t size : {30u, 30u, 5u}) {
        ASSERT_EQ(held.size(), chunk + 1);
        EXPECT_EQ(world::split(held[chunk][4].text()).size(), size);
        module("showRequestDialog", held[chunk++]);
        driver.run(1);
        EXPECT_EQ(world::split(world.lastRequest("request_friends").commandParameters["uids"].text()).size(), size);
    }
    facebook().onCall = module;
    EXPECT_EQ(held.size(), 3u);
    EXPECT_EQ(analyticsReportCount("events", "/ins/"), 3);
    EXPECT_EQ(analyticsReportCount("partner", "request"), 3);
    openWindow<InviteRequestDialogMobile>();
    EXPECT_TRUE(showsText("There is nobody to invite"));
}

TEST_F(FriendSelection, MapOpensAfterInvitingVkFriends) {
    startLoggedIn({.network = "vkm", .level = 12});
    goToMap();
    driver.press("11");
    press<LevelInfoDialog>("btnPlay");
    waitForLevel();
    driver.run(2);
    driver.pressKey("back");
    press<QuitLevelDialog>("btnCancel");
    press<RetryLevelDialog>("btnInvite");
    press<InviteRequestDialogMobile>("friend_200002");
    tap("btnSend", 2);
    driver.pressKey("back"); // closes VK's share page
    driver.run(2);
    waitForMap();
    EXPECT_EQ(world.lastRequest("request_friends").commandParameters["uids"].text(), "200002");
    EXPECT_EQ(world.lastRequest("request_friends").commandParameters["request_id"].integer(), Connection::FRIEND_REQUEST_INVITE);
    EXPECT_NO_THROW(driver.touchPoint("btnSettings"));
}

TEST_F(Mail, PlayerWithFiveLivesCannotAcceptAnotherLife) {
    startLoggedIn({.level = 12});
    // The letter from 999999 must not be shown, because the player has no friend with this id.
    for (const char* sender : {"100001", "100002", "999999"}) receiveMail(sender, lifeGift);
    myAccount()["mail_in"].push(Value::record({{"request_id", "nonsense"}}));
    world::addLives(myAccount(), -1);
    // Start a level, which costs one life. The response also tells the game that the account has lost another life.
    Connection::startLevel(Value::record());
    receiveMail("100003", lifeGift);
    FriendsLock::instance().addToLock("100001", lifeGift);
    openMail();
    EXPECT_EQ(rowNames(), "mail_100001_6_1 mail_100002_6_1 mail_100003_6_1 ");
    ASSERT_EQ(Main::player.life, 3);
    for (int row = 0; row < 3; ++row) tap(fmt::format("mail_10000{}_6_1/btnAccept", row + 1));
    EXPECT_EQ(Main::player.life, 5);
    EXPECT_EQ(rowNames(), "mail_100003_6_1 ");
    EXPECT_EQ(UserMail::hasMail(), 1);
    EXPECT_TRUE(showsText("Your lives are full"));
    ASSERT_EQ(sentCommands("request_friends").size(), 1u)
        << "the player must thank the first friend, who has already got a life from the player";
    EXPECT_EQ(sentCommands("request_friends")[0]["uids"].text(), "100001");
    EXPECT_EQ(sentCommands("request_friends")[0]["request_id"].integer(), Connection::FRIEND_SEND_LIFE_THANKS);
}

TEST_F(Mail, LifeStaysInMailIfAcceptingFails) {
    startLoggedIn({.level = 12});
    for (const char* sender : {"100001", "100002"}) receiveMail(sender, lifeGift);
    Connection::startLevel(Value::record());
    openMail();
    world.setServerCondition({world::Condition::Down}, "game");
    tap("mail_100001_6_1/btnAccept", 1);
    EXPECT_TRUE(showsText(LangManager::get("no_conn_label")));
    EXPECT_EQ(rowNames(), "mail_100001_6_1 mail_100002_6_1 ");
    goOffline();
    tap("mail_100002_6_1/btnAccept", 1);
    EXPECT_TRUE(showsText(LangManager::get("no_conn_label")));
    EXPECT_EQ(UserMail::hasMail(), 2);
    EXPECT_EQ(Main::player.life, 4);
}

TEST_F(Mail, OpenedGiftShowsItsContents) {
    startLoggedIn({.level = 12, .gold = 100});
    world::sendGift(world, "fbm", "100001", player.id, Value::record({{"seeds", 25}, {"booster_2", 3}}), 10);
    world::sendGift(world, "fbm", "0", player.id, Value::record({{"seeds", 5}}));
    openMail();
    world.setServerCondition({world::Condition::Down}, "game");
    tap("gift_1/btnAccept", 1);
    EXPECT_TRUE(showsText(LangManager::get("no_conn_label")));
    world.setServerCondition({}, "game");
    for (const char* gift : {"gift_1", "gift_2"}) {
        press<MailDialog>(gift + std::string("/btnAccept"));
        waitUntil([this] { return showsText("GIFTS FOR YOU!"); }, "the window with the gift's content");
        driver.run(1);
        EXPECT_EQ(showsText("x25") && showsText("x3"), gift == std::string("gift_1"));
        tap("share_button", 2);
    }
    EXPECT_EQ(Main::player.coins(), 130);
    EXPECT_EQ(UserBoosters::getCountById(2), 3);
    EXPECT_EQ(sentCommands("accept_free_coin_gift").size(), 1u);
    EXPECT_FALSE(Dialog::hasAnyDialog());
    EXPECT_THROW(driver.touchPoint("btnMail"), drive::ActionError);
}

TEST_F(Mail, LogoutClearsMailAndOffers) {
    const Value stock = world.serverData("stock"), sale = parseJson(R"({"coins": {"coins_pack_30": 10},
        "booster": [{"booster_id": 2, "type": 1, "new_price": 40, "id_": 7}],
        "actions": [{"boosters": [{"id": "3", "type": "booster", "discount_price": 50}], "end_date": 4000000000}]})");
    for (const auto& [name, value] : sale.members()) Value(stock).set(name, value);
    startLoggedIn({.level = 12});
    const auto offers = [] {
        return BuySeedsPopupMobile::bonusGoldOf("coins_pack_30") + int(ShopDialogMobile::itemsOnSale().size()) +
               int(Actions::getActionsGoods().size());
    };
    ASSERT_EQ(offers(), 12);
    Value(stock).clear();
    press<ActionDialogMobile>("close_button");
    driver.run(2);
    FriendsLock::instance().addToLock("100001", lifeRequest);
    receiveMail("100001", lifeRequest);
    world::sendGift(world, "fbm", "0", player.id, Value::record({{"seeds", 5}}));
    Connection::getSocialMail();
    driver.run(1);
    ASSERT_EQ(UserMail::hasMail(), 2);
    PostingManager::preparePost(Value::record({{"message", "Look!"}}));
    tap("main_button", 10);
    ASSERT_TRUE(PellSocApi::isNO());
    EXPECT_EQ(UserMail::hasMail(), 0);
    EXPECT_FALSE(PostingManager::hasUnsentPost());
    EXPECT_EQ(offers(), 0);
    EXPECT_FALSE(FriendsLock::instance().isLocked("100001", lifeRequest));
}

TEST_F(SocialPosts, PostIsSentOnlyAfterPermissionIsGranted) {
    addQuest(1, taskJson("post_level_complete", 5));
    startLoggedIn({.level = 17});
    goToMapWithQuests();
    quests().activeQuest(1)->setState(QuestItem::STATE_ACTIVE);
    revokePermission("publish_actions");
    facebook().presetResults.set("requestPermissions", "cancel");
    shareResult();
    press<PublishDialog>("btnAccept");
    driver.run(1);
    EXPECT_FALSE(PostingManager::hasUnsentPost());
    driver.run(2);
    EXPECT_FALSE(PublishDialog::existingInstance());

    facebook().presetResults.remove("requestPermissions");
    shareResult();
    press<PublishDialog>("close_button");
    openWindow<FacebookUserFriendsPermissionDialog>();
    tap("btnAccept", 3);
    EXPECT_EQ(facebookCalls("showFeedDialog").size(), 0u)
        << "the post must not be published if the player has only granted access to the list of friends";

    shareResult();
    press<PublishDialog>("btnAccept");
    driver.run(3);
    EXPECT_FALSE(PublishDialog::existingInstance());
    EXPECT_EQ(facebookCalls("showFeedDialog").size(), 1u);
    EXPECT_EQ(analyticsReportCount("partner", "post"), 1);
    EXPECT_EQ(analyticsReportCount("events", "/pst/"), 1);
    EXPECT_EQ(questsText(), "1:active 1 passed");
    EXPECT_EQ(world.lastRequest("atc=set_completed_fb_perm").commandParameters["type"].text(), "publish_action");
}

TEST_F(SocialPosts, VkPostNeedsNoPermission) {
    startLoggedIn({.network = "vkm", .level = 12});
    goToMap();
    shareResult();
    driver.run(3);
    EXPECT_FALSE(PublishDialog::existingInstance());
    EXPECT_EQ(std::ranges::count_if(world.requests("vk"), [](const auto& page) { return page.query.has("description"); }), 1);
}

TEST_P(PostsAndInvitations, PlayerCanPostScoreAndInviteFriends) {
    const bool ok = GetParam() == std::string("okm");
    startLoggedIn({.network = GetParam(), .level = 12});
    goToMap();
    shareResult();
    driver.run(3);
    EXPECT_EQ(analyticsReportCount("partner", "post"), 1) << "the social network must have accepted the post";
    EXPECT_FALSE(Dialog::hasAnyDialog());

    openWindow<InviteRequestDialogMobile>();
    tap("friend_200001");
    tap("friend_200002");
    tap("btnSend", 3);
    std::string addressees;
    for (const world::Request& request : world.requests(ok ? "ok" : "mm"))
        if (request.name.starts_with("messages.")) addressees += request.query[ok ? "friend_uid" : "uid"] + " ";
    EXPECT_EQ(addressees, "200001 200002 ");
    EXPECT_EQ(sentCommands("request_friends").size(), 1u);
    Log::writeBufferToFile();
    EXPECT_EQ(rt::storage().read("log.txt")->find("secret-"), std::string::npos);
}

INSTANTIATE_TEST_SUITE_P(Networks, PostsAndInvitations, testing::Values("okm", "mmm"));

TEST_F(SocialPosts, MissingPermissionIsRequestedOncePerRun) {
    startLoggedIn({.level = 12});
    revokePermission("user_friends");
    Connection::IS_NEED_SHOW_PUBLISH_PERMISSION_DIALOG = Connection::IS_NEED_SHOW_USER_FRIEND_PERMISSION_DIALOG = true;
    goToMap();
    press<FacebookUserFriendsPermissionDialog>("close_button");
    driver.run(2);
    EXPECT_EQ(world.lastRequest("atc=set_completed_fb_perm").commandParameters["type"].text(), "publish_actions");
    Display::getInstance().initSplash();
    driver.run(3);
    goToMap();
    driver.run(2);
    EXPECT_FALSE(Dialog::hasAnyDialog());
}
