#include "play/WorldTest.h"

#include "server/Connection.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"

using namespace hollyfen;

using TheWorld = WorldTest;

TEST_F(TheWorld, KeepsWhatAPlayerWinsAndTellsHimOfHisFriends) {
    startLoggedIn({.level = 12, .gold = 77, .friends = 4});
    EXPECT_EQ(Main::player.level(), 12);
    EXPECT_EQ(Main::player.coins(), 77);
    ASSERT_EQ(FriendsManager::instance().appFriends().size(), 4u);
    EXPECT_EQ(FriendsManager::instance().appFriendsHash().at("100002")->level, 13);

    Connection::startLevel(rt::Value::record());
    driver.run(1);
    EXPECT_EQ(me()["user"]["life"].integer(), 4);
    Connection::endGame(12, 150, 0);
    driver.run(1);
    EXPECT_EQ(me()["user"]["life"].integer(), 5);
    EXPECT_EQ(me()["user"]["level"].integer(), 13);
    EXPECT_EQ(Main::player.level(), 13);
}

TEST_F(TheWorld, RefusesAWrongSignature) {
    startLoggedIn();
    PellSocApi::auth_key = "418";
    Connection::startLevel(rt::Value::record());
    driver.run(1);
    EXPECT_EQ(me()["user"]["life"].integer(), 5);
    EXPECT_NE(driver.texts().find("The signature is wrong."), std::string::npos);
}
