#include "map/MapTest.h"

#include "base/lang/LangManager.h"
#include "social/PellSocApi.h"
#include "social/SocNetworkPanelMobile.h"
#include "toolkit/buttons/Button.h"

using namespace hollyfen;

namespace {
struct LoginPanelTest : MapTest {};
} // namespace

TEST_F(LoginPanelTest, AGuestLogsInOnTheMapAndOutOnTheMenu) {
    world::join(world, {.level = 12});
    openMapAt(12);
    const Button& button = *Main::socNetworkPanelInstance->mainButton;
    const double beside = driver.find("btnGPlay")->x();
    EXPECT_EQ(button.frame(), "fbm");
    press("main_button", 2);
    EXPECT_TRUE(reads("Get lives for free"));
    press("btnLogin", 10);
    ASSERT_TRUE(PellSocApi::isFb());
    EXPECT_FALSE(shows("main_button"));
    EXPECT_GT(driver.find("btnGPlay")->x(), beside) << "it moves up to the settings";
    EXPECT_TRUE(shows("friend_100001"));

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

TEST_F(LoginPanelTest, AnInvitationTakenWithoutANetworkLeavesNoSpinner) {
    openMapAt(12);
    press("main_button", 2);
    driver.setNetwork(rt::Network::Off);
    press("btnLogin", 2);
    EXPECT_TRUE(reads(LangManager::get("no_conn_label")));
    driver.run(2);
    EXPECT_TRUE(PellSocApi::isNO());
    EXPECT_NO_THROW(driver.at("btnSettings"));
}
