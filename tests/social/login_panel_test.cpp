#include "map/MapTest.h"

#include "base/SharedManager.h"
#include "social/PellSocApi.h"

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
    SharedManager::setSetting(SharedManager::KEY_COOKIES, "fb_login", true); // or an invitation comes first
    press("main_button", 10);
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
