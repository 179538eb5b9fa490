#include "map/MapTest.h"

#include "data/LocationList.h"
#include "data/Userlevels.h"
#include "map/RoadBlockDialog.h"
#include "map/RoadBlockDialogFriend.h"
#include "runtime/data/Json.h"

using namespace hollyfen;

namespace {

struct LockedLocationTest : MapTest {
    const rt::Value friendUnlocks = *rt::json::parse(R"([{"level_id": 3, "who_unlock_user_id": "100001"},
                                                   {"level_id": 15, "who_unlock_user_id": "100002"}])");
};

} // namespace

TEST_F(LockedLocationTest, ScreenRotationDoesNotResetCountdownOrFriendsHelp) {
    openMapAs({.level = 15});
    Userlevels::saveLevelRecord(15, 100);
    LocationList::setUnLocksConfig(rt::Value::record({{"0", 3}}));
    LocationList::setOpenLocationTimer(3726);
    LocationList::checkStartOpenLocationTimer();
    RoadBlockDialog::getInstance().initAndShow(friendUnlocks);
    driver.run(2);
    EXPECT_TRUE(showsText("2/3"));
    EXPECT_EQ(textOf("time_text"), "1:02:03");
    driver.resize(1920, 1080);
    driver.run(2);
    EXPECT_TRUE(showsText("2/3"));
    EXPECT_TRUE(textOf("time_text").starts_with("1:02:0"));
    EXPECT_FALSE(driver.find("btnFbConnect"));
    press("ask_button", 1);
    EXPECT_FALSE(RoadBlockDialog::existingInstance());
    LocationList::setOpenLocationTimer(2);
    LocationList::checkStartOpenLocationTimer();
    driver.run(3);
    EXPECT_NE(world.requestNames("game").find("open_location"), std::string::npos);
}

TEST_F(LockedLocationTest, GuestSeesLoginButtonInsteadOfAskFriendsButton) {
    openMapAsGuest(15);
    RoadBlockDialog::getInstance().initAndShow({});
    driver.run(2);
    EXPECT_EQ(textOf("time_text"), "") << "without a server, the window must not show a countdown";
    EXPECT_FALSE(isVisible("ask_button"));
    EXPECT_FALSE(isVisible("plus_btn"));
    EXPECT_EQ(driver.find("btnFbConnect")->bounds().centre(), driver.find("ask_button")->bounds().centre());
    press("btnFbConnect", 1);
    EXPECT_FALSE(RoadBlockDialog::existingInstance());
}

TEST_F(LockedLocationTest, FriendWhoUnlockedTheLocationIsShown) {
    openMapAs({.level = 16});
    for (const bool helped : {false, true}) {
        LocationList::getInstance().initFriendsUnlock(helped ? friendUnlocks : rt::Value::list());
        RoadBlockDialogFriend::getInstance().initAndShow();
        driver.run(2);
        EXPECT_EQ(isVisible("avatar_holder"), helped);
        press("share_button", 3);
        EXPECT_FALSE(RoadBlockDialogFriend::existingInstance());
    }
}
