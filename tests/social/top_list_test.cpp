#include "map/MapTest.h"

#include "base/Dim.h"
#include "level/BubbleMain.h"
#include "social/PellSocApi.h"
#include "social/SocNetworkButtonMobile.h"
#include "social/TopFriendsPanel.h"
#include "toolkit/windows/Dialog.h"

using namespace hollyfen;

namespace {

struct TopListTest : MapTest {
    std::shared_ptr<Dialog> window;
    std::shared_ptr<TopFriendsPanel> panel;

    void showTopList(std::initializer_list<std::pair<const char*, int>> scores, std::optional<int> justMade = {}) {
        rt::Value table = rt::Value::list();
        for (const auto& [id, score] : scores) table.push(rt::Value::record({{"user_id", id}, {"score", score}}));
        Main::instance->setTopScoresByLevel(4, table);
        if (!window) {
            window = rt::make<Dialog>();
            window->show();
            driver.run(2);
        }
        if (panel) panel->destroy();
        panel = window->add(
            TopFriendsPanel::create(rt::Value::record({{"id", 4}, {"score", justMade.value_or(0)}}), justMade.has_value()));
        panel->show(*window);
        driver.run(1);
    }
    std::string topScoresText() const {
        std::string list;
        for (const FriendData& data : panel->friendsData())
            if (data.currentLevelScore > 0)
                list += fmt::format("{}:{} ", data.isPlayer ? "me" : data.network_id, data.currentLevelScore);
        return list;
    }
};

} // namespace

TEST_F(TopListTest, ShowsTwentyPeopleSortedByScore) {
    startLoggedIn({.level = 5, .friends = 25});
    showTopList({{"100025", 7}, {"100003", 90}});
    EXPECT_EQ(topScoresText(), "100003:90 100025:7 ");
    EXPECT_EQ(panel->friendsData().size(), 20u);
    EXPECT_EQ(textOf("top_100025/txt_score"), "7000");
    EXPECT_EQ(textOf("top_100001/txt_score"), "");
    EXPECT_FALSE(driver.find("top_100000"));
    EXPECT_EQ(BubbleMain::friendBeforeTheTopCurrentLevel->network_id, "100025");

    showTopList({{"100000", 120}, {"100003", 90}}, 100);
    EXPECT_EQ(topScoresText(), "me:120 100003:90 ");
    EXPECT_FALSE(isVisible("top_100000/heart"));
    EXPECT_EQ(BubbleMain::friendMaxScoreOnCurrentLevel->network_id, "100003");
    EXPECT_EQ(BubbleMain::friendBeforeTheTopCurrentLevel->network_id, "-1");
    showTopList({{"100003", 90}}, 80);
    EXPECT_EQ(topScoresText(), "100003:90 me:80 ");
    EXPECT_NEAR(panel->getChild("gizmo").boundsIn(rt::stage()).bottom(), 1920, 1);
}

TEST_F(TopListTest, PlayersNameIsShownWithoutGameServer) {
    world.setServerCondition({world::Condition::Down}, "game");
    startLoggedIn({.level = 5});
    showTopList({{"100002", 90}}, 120);
    EXPECT_EQ(panel->friendsData().front().firstName, "Robin");
}

TEST_F(TopListTest, TappingHeartSendsLifeToFriend) {
    startLoggedIn({.level = 5});
    showTopList({{"100002", 90}});
    world.forgetRequests();
    const rt::Point heart = driver.touchPoint("top_100002/heart");
    driver.swipe(heart, heart + rt::Point{40, 0});
    driver.run(1);
    EXPECT_EQ(world.requestNames("game"), "");
    driver.swipe(heart, heart + rt::Point{-8, 0}); // still a tap, although the finger moves slightly
    driver.run(5);
    EXPECT_EQ(driver.touchPoint("top_100002/heart"), heart) << "such a small movement must not scroll the list";
    EXPECT_EQ(accountOf("100002")["mail_in"].items().size(), 1u);
    EXPECT_EQ(driver.find("top_100002/heart")->alpha(), 0.6);

    showTopList({{"100002", 90}});
    press("top_100002/heart");
    EXPECT_TRUE(showsText("already sent"));
    EXPECT_EQ(accountOf("100002")["mail_in"].items().size(), 1u);
}

TEST_F(TopListTest, GuestIsInvitedToLogIn) {
    startAsGuest(5);
    showTopList({});
    EXPECT_TRUE(isVisible("tfConnection") && isVisible("btnFbConnect"));
    EXPECT_FALSE(isVisible("button_allow"));
    bool told = false;
    panel->on(SocNetworkButtonMobile::CONNECTED_EVENT, panel.get(), [&told] { told = true; });
    PellSocApi::GLOBAL_DISPATCHER().dispatch(NetworkEvent::INIT_OK);
    EXPECT_TRUE(told);
    EXPECT_FALSE(isVisible("btnFbConnect"));
}

TEST_F(TopListTest, PermissionButtonIsShownOnlyForFacebook) {
    startAsGuest(5);
    for (const char* const network : {PellSocApi::FBMOBILE, PellSocApi::VKMOBILE}) {
        PellSocApi::setNetwork(network);
        showTopList({});
        EXPECT_TRUE(panel->friendsData().empty());
        EXPECT_EQ(isVisible("button_allow"), PellSocApi::isFb());
        EXPECT_EQ(TopFriendsPanel::hasAnythingToShow(), PellSocApi::isFb());
    }
}
