#include "play/WorldTest.h"

#include "map/Map.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "social/AskFriendsManager.h"
#include "social/FriendsManager.h"
#include "social/MobileAvaLoader.h"
#include "social/PellSocApi.h"
#include "social/StuckManager.h"

using namespace hollyfen;
using rt::Value;

namespace {

struct FriendsStuckOnALevel : WorldTest {
    const std::string tom = "100001";

    void openMapWithTomStuck() {
        world::addPlayer(world, {.level = 5, .friends = 1});
        accountOf(tom).set("jammed", true);
        accountOf(tom)["user"].set("level", 4);
        startLoggedIn({.level = 5, .friends = 1});
        Display::switchScreen(Display::MAP_SCREEN);
        driver.run(8);
        world.forgetRequests();
    }
    bool isShownAsStuck() const { return driver.find("friend_" + tom + "/web")->isVisible(); }
    bool showsText(const char* text) const { return driver.visibleTexts().find(text) != std::string::npos; }
};

} // namespace

TEST_F(FriendsStuckOnALevel, AreFreedByTappingTheSpiderWeb) {
    openMapWithTomStuck();
    ASSERT_TRUE(isShownAsStuck());
    driver.fakeDevice.socialNetwork->presetResults.set("showRequestDialog", "cancel");
    driver.press("friend_" + tom);
    driver.run(5);
    EXPECT_EQ(world.requestNames("game"), "");
    ASSERT_TRUE(isShownAsStuck());

    driver.fakeDevice.socialNetwork->presetResults.clear();
    const auto& web = dynamic_cast<rt::Sprite&>(*driver.find("friend_" + tom + "/web"));
    const int parts = web.childCount();
    const double width = web.localBounds().width;
    const auto& call = dynamic_cast<const rt::Sprite&>(*driver.find("call_" + tom));
    const rt::DisplayObject& words = *call.childAt(call.childCount() - 1);
    const double middle = words.boundsIn(call).centre().x;
    driver.press("friend_" + tom);
    driver.run(0.55);
    EXPECT_NEAR(words.boundsIn(call).centre().x, middle, 1)
        << "the text of the friend's call for help must stay in the middle of its speech bubble";
    EXPECT_EQ(web.childCount() - parts, 3) << "three clouds of dust must be visible";
    EXPECT_LT(web.localBounds().width, 2.5 * width) << "the clouds of dust must stay next to the spider's web";
    driver.run(2.3);
    EXPECT_EQ(world.lastRequest("jammedlevel").commandParameters["j_data"].text(), R"({"action":"help","user_id":"100001"})");
    EXPECT_EQ(accountOf(tom)["helped_by"].text(), player.id);
    EXPECT_TRUE(showsText("Help is on its way"));
    EXPECT_TRUE(isShownAsStuck());
    driver.run(0.4);
    EXPECT_FALSE(isShownAsStuck());
}

TEST_F(FriendsStuckOnALevel, RemainStuckIfPlayerTriesToHelpOffline) {
    openMapWithTomStuck();
    world::addPlayer(world, {.level = 5, .friends = 2}); // another friend has started to play
    world.setCommandAnswer("auth", R"({"user": {"level": 1, "coins": 0}, "friends_level": [{"user_id": 100002, "level": 4}]})");
    driver.setNetwork(rt::NetworkAccess::Off);
    driver.run(12);
    driver.press("friend_" + tom);
    driver.run(0.5);
    EXPECT_TRUE(showsText("No network connection"));
    driver.setNetwork(rt::NetworkAccess::Loopback);
    driver.run(12);
    EXPECT_TRUE(isShownAsStuck());
    EXPECT_TRUE(driver.find("friend_100002"));
    EXPECT_EQ(Main::player.coins(), 30)
        << "the game must only use the list of friends from this response, and not the player's gold";
}

TEST_F(FriendsStuckOnALevel, AreNoLongerShownAsStuckIfServerSendsEmptyList) {
    openMapWithTomStuck();
    const auto isStuckAfterLoadOf = [](const std::string& id) {
        FriendsManager& friends = FriendsManager::instance();
        friends.reset();
        friends.playerProfile = std::make_shared<SocApiUser>();
        const auto user = std::make_shared<SocApiUser>();
        user->network_id = id;
        friends.addAppFriend(user);
        StuckManager::instance().setStuckList(Value::list());
        return user->isStuckOnLevel;
    };
    EXPECT_FALSE(isStuckAfterLoadOf("100002"));
    EXPECT_FALSE(isStuckAfterLoadOf(tom));
}

TEST_F(FriendsStuckOnALevel, PlayerIsToldIfSomebodyElseHelpedFirst) {
    openMapWithTomStuck();
    accountOf(tom).remove("jammed");
    driver.press("friend_" + tom);
    driver.run(1);
    EXPECT_TRUE(showsText("Somebody else was faster"));
    driver.run(3);
    EXPECT_FALSE(isShownAsStuck());
}

TEST_F(FriendsStuckOnALevel, ListIsLoadedAtMostEveryTenSeconds) {
    startLoggedIn({.level = 5});
    const auto reloadsAfter = [&](double seconds) {
        driver.run(seconds);
        world.forgetRequests();
        StuckManager::instance().updateStuckList();
        driver.run(0.1);
        // Only check the last command: after a lost response, the game first sends the command "up".
        return world.requestNames("game").ends_with("load_jammed_friends");
    };
    world.setServerCondition({world::Condition::Down}, "game");
    EXPECT_TRUE(reloadsAfter(0));
    world.setServerCondition({});
    world.setCommandAnswer(
        "load_jammed_friends",
        R"({"friends_jammed": [null, {"user_id": "7"}, {"user_id": 100002, "level": 2}], "help_jammed_level": "100003"})");
    EXPECT_TRUE(reloadsAfter(0));
    EXPECT_TRUE(FriendsManager::instance().allFriendsHash().at("100002")->isStuckOnLevel);
    EXPECT_EQ(Main::player.haveHelpOnJammedLevel, "100003");
    EXPECT_FALSE(reloadsAfter(9));
    EXPECT_TRUE(reloadsAfter(1.5));
}

using HelpRequests = WorldTest;

TEST_F(HelpRequests, DailyLimitComparesOnlyTheDayOfTheMonth) {
    constexpr double day = 86400, fifthOfMarch = 1'772'712'000; // noon on the fifth of March
    startAsGuest();
    const auto startOn = [](double time) {
        rt::setWallClock(time);
        AskFriendsManager::init();
    };
    startOn(fifthOfMarch);
    for (const int level : {7, 9}) AskFriendsManager::askedFriendOnLevel(level);
    AskFriendsManager::resetAskedFriendOnLevel(9);
    startOn(fifthOfMarch + 31 * day);
    EXPECT_FALSE(AskFriendsManager::canAskFriendOnLevel(7));
    for (const int level : {3, 9, 50}) EXPECT_TRUE(AskFriendsManager::canAskFriendOnLevel(level)) << level;
    startOn(fifthOfMarch + 32 * day);
    EXPECT_TRUE(AskFriendsManager::canAskFriendOnLevel(7));
}

using PlayerPhoto = WorldTest;

TEST_F(PlayerPhoto, FallsBackToStoredOrDefaultPhoto) {
    startLoggedIn();
    rt::CallbackOwner asker;
    std::string got;
    const auto ask = [&](rt::CallbackOwner& owner) {
        MobileAvaLoader::loadAva(&owner, [&](const MobileAvaLoader::Picture& picture) {
            const auto* const photo = std::get_if<rt::Bitmap>(&picture);
            got += photo ? std::to_string(photo->width()) + " " : "default ";
        });
    };
    const auto answers = [&] {
        driver.run(10);
        return std::exchange(got, {});
    };
    MobileNetworkingManager::currLocSaveSign = SignType::NONE;
    ask(asker);
    EXPECT_EQ(answers(), "default ");
    MobileNetworkingManager::currLocSaveSign = SignType::UID;
    ask(asker);
    ask(asker);
    EXPECT_EQ(answers(), "100 ");

    world.setServerCondition({world::Condition::ServerError}, "pictures");
    for (const bool stays : {true, false}) {
        world.forgetRequests();
        auto owner = std::make_unique<rt::CallbackOwner>();
        ask(*owner);
        if (!stays) owner.reset();
        EXPECT_EQ(answers(), "");
        EXPECT_EQ(world.requests("pictures").size(), stays ? 4u : 1u)
            << "a failed download must be repeated three times, unless the object that needs the photo was destroyed";
    }

    Connection::savePhoto(rt::Bitmap(7, 7));
    for (const char* address : {"", "https://example.org/stub_50x50.gif"}) {
        PellSocApi::socApiUser()->photo = address;
        ask(asker);
    }
    EXPECT_EQ(answers(), "7 default ");
}
