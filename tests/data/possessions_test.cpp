#include "data/EmbeddedData.h"

#include "base/NetworkEvent.h"
#include "data/UserBoosters.h"
#include "data/Userlevels.h"
#include "runtime/store/DataStores.h"
#include "server/Connection.h"

using namespace hollyfen;
using rt::Value;
using PlayerItemsTest = EmbeddedData;

namespace {

Value ownedItem(int id, int count, int days) { return Value::record({{"booster_id", id}, {"count", count}, {"days", days}}); }

} // namespace

TEST_F(PlayerItemsTest, BoostersAreKeptAfterRestart) {
    Value save = rt::dataStores().open("a save");
    save.set("user_boosters", Value::list({ownedItem(2, 1, 0)}));
    UserBoosters::setList(save["user_boosters"]);
    UserBoosters::addBooster(2, 3);
    UserBoosters::addBooster(4, 1);
    UserBoosters::useBooster("2");
    ASSERT_TRUE(rt::dataStores().flush());
    rt::closeDataStores();

    UserBoosters::setList(rt::dataStores().open("a save")["user_boosters"]);
    EXPECT_EQ(UserBoosters::getCountById(2), 3);
    EXPECT_EQ(UserBoosters::getCountById(4), 1);
    EXPECT_EQ(UserBoosters::getCountById(5), -1);
}

TEST_F(PlayerItemsTest, SecondAmuletKeepsCountingDownAfterFirstExpires) {
    UserBoosters::setList(Value::list({ownedItem(4, 1, -1), ownedItem(106, 1, 30), ownedItem(108, 1, 7200)}));
    int updates = 0;
    rt::CallbackOwner listener;
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::UPDATE_USER_BOOSTERS, &listener, [&updates] { ++updates; });
    rt::app().runFor(61);
    EXPECT_EQ(UserBoosters::getCountById(108), 7140);
    EXPECT_FALSE(UserBoosters::hasAmulet("106"));
    // When an amulet expires, the game calls Connection::updateAmulet() instead of dispatching UPDATE_USER_BOOSTERS.
    EXPECT_EQ(updates, 0);
    rt::app().runFor(60);
    EXPECT_EQ(UserBoosters::getCountById(108), 7080);
    EXPECT_EQ(updates, 1);
}

TEST_F(PlayerItemsTest, RemainingAmuletTimeIsShownInASingleUnit) {
    for (const auto& [seconds, shown] : {std::pair{20, 1}, {90, 2}, {3600, 60}, {3601, 1}, {86400, 24}, {129600, 2}}) {
        UserBoosters::setList(Value::list({ownedItem(106, 1, seconds)}));
        EXPECT_EQ(UserBoosters::getAmuletTime("106"), shown) << "the amulet expires in " << seconds << " seconds";
    }
    EXPECT_EQ(UserBoosters::getAmuletTime("4"), -1);
    EXPECT_EQ(UserBoosters::getAmuletTimeDimensions("5"), "");
}

TEST_F(PlayerItemsTest, LevelKeepsItsBestScore) {
    const Value levels = Value::list();
    Userlevels::setLevels(levels);
    Main::player.setLevel(4);
    Userlevels::savePackRecord(5, Value::record({{"FailsCount", 2}}));
    for (const int score : {120, 150, 90}) Userlevels::saveLevelRecord(5, score);
    EXPECT_EQ(Userlevels::getLevelById(5)["score"].integer(), 150);
    EXPECT_EQ(Main::player.level(), 4);
    Userlevels::saveLevelRecord(5 + 1, 100);
    EXPECT_EQ(levels.size(), 2u); // Userlevels must change `levels` itself, not a copy
}
