#include "map/MapTest.h"

#include "base/lang/LangManager.h"
#include "social/Login.h"
#include "social/PellSocApi.h"
#include "social/SocNetworkPanelMobile.h"
#include "toolkit/buttons/Button.h"

using namespace hollyfen;

namespace {
struct LoginPanelTest : MapTest {};
} // namespace

TEST_F(LoginPanelTest, PlayerLogsInOnMapAndLogsOutInMenu) {
    world::addPlayer(world, {.level = 12});
    openMapAsGuest(12);
    const Button& button = *Main::socNetworkPanelInstance->mainButton;
    const double beside = driver.find("btnGPlay")->x();
    EXPECT_EQ(button.frame(), "fbm");
    press("main_button", 2);
    EXPECT_TRUE(showsText("Get lives for free"));
    press("btnLogin", 10);
    ASSERT_TRUE(PellSocApi::isFb());
    EXPECT_FALSE(isVisible("main_button"));
    EXPECT_GT(driver.find("btnGPlay")->x(), beside)
        << "the game services button must move to the place of the login button, which is now hidden";
    EXPECT_TRUE(isVisible("friend_100001"));

    Display::getInstance().initSplash();
    driver.run(3);
    EXPECT_EQ(button.alpha(), 0.5);
    press("main_button", 10);
    EXPECT_TRUE(PellSocApi::isNO());
    EXPECT_EQ(button.alpha(), 1);
    EXPECT_EQ(button.frame(), "fbm_no_coints");
    enterMap();
    EXPECT_FALSE(driver.find("friend_100001"));
}

// On a new device, the account's save contains a beginner's progress until the game server responds. The map must never show this
// progress.
TEST_F(LoginPanelTest, MapShowsGuestsProgressUntilAccountLoads) {
    startAsGuest(12, 90);
    enterMap();
    world::addPlayer(world, {.level = 20, .gold = 500});
    for (const char* const peer : {"fb", "game", "save"}) world.setServerCondition({world::Condition::Late, 1.5}, peer);
    const double place = map().y();
    press("main_button", 2);
    press("btnLogin", 0.1);
    for (; LevelLoadingPanel::shownWithoutCook; driver.run(0.1)) {
        ASSERT_EQ(textOf("panelSeeds/tfTime"), "90");
        ASSERT_EQ(map().y(), place);
    }
    driver.run(0.1);
    EXPECT_EQ(textOf("panelSeeds/tfTime"), "500")
        << "the map must show the account's gold as soon as the spinner has disappeared";
    driver.run(1);
    EXPECT_GT(map().y(), place);
}

// The map updates its quests two seconds after the map has opened. This update must not hide the spinner of the login.
TEST_F(LoginPanelTest, SpinnerStaysUntilLoginEnds) {
    startAsGuest(12);
    world::addPlayer(world, {.level = 20});
    world.setServerCondition({world::Condition::Late, 1.5});
    press("btnPlay", 1.5);
    ASSERT_TRUE(map().isOnStage());
    Login::logInToFacebook(Login::NetworkCheck::UseLastResult);
    ASSERT_TRUE(LevelLoadingPanel::shownWithoutCook);
    while (LevelLoadingPanel::shownWithoutCook) driver.run(0.1);
    EXPECT_EQ(Main::player.level(), 20);
}

TEST_F(LoginPanelTest, SpinnerDisappearsAfterFailedLogin) {
    openMapAsGuest(12);
    press("main_button", 2);
    driver.setNetwork(rt::NetworkAccess::Off);
    press("btnLogin", 2);
    EXPECT_TRUE(showsText(LangManager::get("no_conn_label")));
    driver.run(2);
    EXPECT_TRUE(PellSocApi::isNO());
    EXPECT_NO_THROW(driver.touchPoint("btnSettings"));
}
