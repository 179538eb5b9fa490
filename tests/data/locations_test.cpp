#include "data/EmbeddedData.h"

#include "data/UserLock.h"
#include "data/Userlevels.h"
#include "level/dialogs/EpisodeCompletedDialog.h"
#include "server/MobileNetworkingManager.h"

using namespace hollyfen;
using rt::Value;
using LocationsTest = EmbeddedData;

TEST_F(LocationsTest, EveryLevelBelongsToALocation) {
    const LocationList& list = LocationList::getInstance();
    for (const auto& [level, location] : {std::pair{0, 0}, {1, 1}, {15, 1}, {45, 3}, {46, 4}, {120, 8}, {121, 0}})
        EXPECT_EQ(list.levelOfLocation(level), location) << "level " << level;
    const Value levels = embeddedJson("levels.json");
    for (const auto& [level, record] : levels.members())
        EXPECT_GT(list.levelOfLocation(std::stoi(level)), 0) << "no location in data/locations.json contains level " << level;
    EXPECT_EQ(list.locationEndingAt(45), 3);
    EXPECT_EQ(list.locationEndingAt(44), 0);
    EXPECT_EQ(LocationList::lastLevelOfLocation(3), 45);
    EXPECT_EQ(LocationList::maxLevel, 120);
}

TEST_F(LocationsTest, LockedLocationOpensAfterItsWaitingTime) {
    Userlevels::setLevels(Value::list({Value::record({{"level_id", 45}, {"score", 100}})}));
    LocationList::setOpenLocationTimer(600);
    Main::player.setLevel(44);
    LocationList::checkStartOpenLocationTimer();
    EXPECT_EQ(LocationList::openLockTimer(), 0);
    Main::player.setLevel(45);
    LocationList::checkStartOpenLocationTimer();
    rt::app().runFor(60.5);
    EXPECT_EQ(LocationList::openLockTimer(), 540);
    rt::app().runFor(540);
    EXPECT_EQ(LocationList::openLockTimer(), 0);
    LocationList::checkStartOpenLocationTimer(); // must not start the countdown again
    EXPECT_EQ(LocationList::openLockTimer(), 0);

    LocationList::setOpenLocationTimer(600);
    LocationList::checkStartOpenLocationTimer();
    MobileNetworkingManager::userClean();
    EXPECT_EQ(LocationList::openLockTimer(), 0) << "the countdown must stop when another player logs in";
}

TEST_F(LocationsTest, FirstWinOfLastLevelCompletesTheLocation) {
    Main::player.setLevel(120); // the last level
    const auto completes = [](const Value& record) {
        Userlevels::setLevels(Value::list({record}));
        LocationList::getInstance().checkEpisodeComplete(120);
        return EpisodeCompletedDialog::existingInstance() != nullptr;
    };
    EXPECT_FALSE(completes(Value::record({{"level_id", 120}, {"score", 100}})));
    EXPECT_TRUE(completes(Value::record({{"level_id", 120}, {"pack_data", "{}"}})))
        << "the location must be completed, because the player has never won its last level before";
}

TEST_F(LocationsTest, NumberOfFriendsNeededToOpenLocationComesFromServer) {
    EXPECT_EQ(LocationList::getUnLocksCount(45), 3);
    LocationList::setUnLocksConfig(Value::record({{"0", 5}, {"45", 2}}));
    EXPECT_EQ(LocationList::getUnLocksCount(45), 2);
    EXPECT_EQ(LocationList::getUnLocksCount(60), 5);

    UserLock::instance().setList(Value::list({Value::record({{"user_id", 7}, {"request_id", "6"}, {"friend_id", nullptr}})}));
    EXPECT_TRUE(UserLock::instance().isLocked("7", 6));
    EXPECT_FALSE(UserLock::instance().isLocked("7", 8));
}
