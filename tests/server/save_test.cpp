#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "data/EmbeddedData.h"
#include "runtime/data/Random.h"
#include "runtime/gpu/Bitmap.h"
#include "runtime/store/DataStores.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"

using namespace hollyfen;
using rt::Value;

namespace {

class SavedProgress : public EmbeddedData {
protected:
    SavedProgress() {
        SharedManager::init();
        PellSocApi::init({});
    }
    // Sets the number of lives in the guest's save and returns the save. The next life began to refill `secondsAgo` seconds ago.
    static Value setLives(int life, int secondsAgo) {
        const Value save = Connection::load();
        save["user"].set("life", life);
        save["user"].set("life_time", std::int64_t(rt::wallClock()) - secondsAgo);
        return save;
    }
};

} // namespace

TEST_F(SavedProgress, NewSaveContainsLivesGoldAndAllItems) {
    const Value save = Connection::load();
    EXPECT_EQ(save["user"]["level"].integer(), 1);
    EXPECT_EQ(save["user"]["life"].integer(), 5);
    EXPECT_EQ(save["user"]["coins"].integer(), 30);
    EXPECT_EQ(save["user_boosters"].size(), 12u);
    EXPECT_EQ(Connection::load()["user"]["my_time"].integer(), 0);
}

TEST_F(SavedProgress, LivesRefillWhileTheGameIsClosed) {
    struct Case {
        int savedLives, secondsAgo, expectedLives, timeLeft;
    };
    for (const Case& each : {Case{2, 4000, 4, 500}, {3, 4000, 5, 0}, {3, 1000, 3, 500}, {3, -600, 3, 1500}, {5, 100, 5, 0}}) {
        const std::int64_t before = setLives(each.savedLives, each.secondsAgo)["user"]["life_time"].longInteger();
        const Value user = Connection::load()["user"];
        EXPECT_EQ(user["life"].integer(), each.expectedLives)
            << each.savedLives << " lives were saved " << each.secondsAgo << " seconds ago";
        EXPECT_EQ(user["my_time"].integer(), each.timeLeft)
            << each.savedLives << " lives were saved " << each.secondsAgo << " seconds ago";
        EXPECT_EQ(user["life_time"].longInteger(), before + (each.secondsAgo == 4000 ? 3000
                                                             : each.secondsAgo < 0   ? each.secondsAgo
                                                                                     : 0));
    }
}

TEST_F(SavedProgress, LifeTimerUsesServerClock) {
    setLives(5, 700);
    Connection::parseResponse(Value::record({{"user", Value::record({{"life", 2}, {"my_time", 500}})},
                                             {"timestamp", rt::wallClock() + 3600}})); // the server's clock is an hour ahead
    rt::app().runFor(499);
    EXPECT_EQ(Connection::load()["user"]["life"].integer(), 2);
    rt::app().runFor(1);
    EXPECT_EQ(Connection::load()["user"]["life"].integer(), 3);

    Connection::parseResponse(*rt::json::parse(R"({"user": {"life": 5, "max_life": 5}})"));
    // This response does not contain the time until the next life.
    Connection::parseResponse(*rt::json::parse(R"({"user": {"life": 4}})"));
    rt::app().runFor(1499);
    EXPECT_EQ(Connection::load()["user"]["life"].integer(), 4);
}

TEST_F(SavedProgress, DamagedSaveKeepsItsValidParts) {
    Value save = Connection::load();
    save["levels"].push(Value::record({{"level_id", 1}, {"score", 120}}));
    save["user"].set("level", 2);
    Connection::save(save);
    save.set("user", "damaged");
    save = Connection::load();
    EXPECT_EQ(save["user"]["level"].integer(), 2);
    EXPECT_EQ(save["user"]["life"].integer(), 5);
    EXPECT_EQ(save["levels"].size(), 1u);
    save.remove("levels");
    EXPECT_TRUE(Connection::load()["levels"].isList());
}

// This test repeats the valid range of each value instead of reading it from `PlayerSave`. Otherwise it would not notice if a
// range in `PlayerSave` were wrong.
TEST_F(SavedProgress, SaveStaysValidDespiteInvalidResponses) {
    rt::CallbackOwner listener;
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::UPDATE_USER, &listener,
                                       [](rt::Event& event) { Main::player.updateFromObject(event.data); });
    Connection::parseResponse(*rt::json::parse(
        R"({"user": {"level": 3, "life": 2, "max_life": 5, "coins": 70}, "levels": [{"level_id": 1, "score": 110}],
                                  "user_boosters": [{"booster_id": 2, "count": 4}], "friends_level": [{"user_id": "7", "level": 4}]})"));
    const Value junk =
        *rt::json::parse(R"([null, true, "x", "", "NaN", -9, 0, 2.5, 3, "4", 1e300, -1e300, 4e9, [], {}, [null], ["x"], [[]]])");
    rt::Random chance(14);
    const auto any = [&] { return junk[std::size_t(chance.integerBelow(int(junk.size())))]; };
    const auto filled = [&](std::initializer_list<const char*> members) {
        Value record = Value::record();
        for (const char* const name : members)
            if (chance.chance(0.7)) record.set(name, any());
        return record;
    };
    const auto within = [](const Value& value, double low, double high) {
        return value.number(-1) >= low && value.number(-1) <= high && value.number() == value.integer();
    };
    for (int i = 0; i < 5000; ++i) {
        Value answer =
            filled({"user", "levels", "user_boosters", "friends_level", "my_time", "timestamp", "lock_time", "instance"});
        if (chance.chance(0.7))
            answer.set("user", filled({"level", "life", "max_life", "coins", "my_time", "first_vip", "level_played"}));
        if (chance.chance(0.5)) answer.set("levels", Value::list({filled({"level_id", "score"})}));
        if (chance.chance(0.5)) answer.set("user_boosters", Value::list({filled({"booster_id", "count"})}));
        SCOPED_TRACE(rt::json::write(answer));
        const bool owned = Connection::countBoosters(Connection::load()["user_boosters"]) > 0;
        Connection::parseResponse(answer.copy());

        const Value save = Connection::load(), user = save["user"], levels = save["levels"], boosters = save["user_boosters"];
        ASSERT_TRUE(within(user["level"], 1, Main::MAX_LVL_AVAILABLE) && within(user["max_life"], 1, 8) &&
                    within(user["life"], 0, 8) && within(user["coins"], 0, 1000) && within(user["my_time"], 0, 1500) &&
                    within(user["first_vip"], 0, 1));
        ASSERT_TRUE(Main::player.level() == user["level"].integer() && Main::player.coins() == user["coins"].integer() &&
                    Main::player.max_life >= 1 && Main::player.life >= 0 && Main::player.timeLeftForNewLife() >= 0);
        ASSERT_FALSE(levels.empty() || (owned && boosters.empty()));
        for (const Value& level : levels.items())
            ASSERT_TRUE(within(level["level_id"], 1, Main::MAX_LVL_AVAILABLE) &&
                        (!level["score"].exists() || within(level["score"], 0, 1000)));
        for (const Value& item : boosters.items())
            ASSERT_TRUE(within(item["booster_id"], 1, 200) && within(item["count"], 0, 1000));
    }
}

TEST_F(SavedProgress, DebugDumpListsWonLevelsAsRanges) {
    for (const int level : {1, 2, 3, 5, 6, 9}) Connection::load()["levels"].push(Value::record({{"level_id", level}}));
    Connection::load()["user_boosters"][1].set("count", 3);
    const std::string dump = Connection::getSODump();
    EXPECT_TRUE(dump.starts_with("~~~~~~~~~~ SO DUMP ~~~~~~~~~~\n=== no ===\n   timestamp = ")) << dump;
    EXPECT_TRUE(dump.ends_with("   userBoosters = 2=3\n   userLevels = 1-3 5-6 9\n=== Cur SN = no\n")) << dump;
}

TEST_F(SavedProgress, WorksIfDeviceClockIsDecadesAhead) {
    setLives(2, 0);
    rt::setWallClock(rt::wallClock() + 60.0 * 365 * 86400);
    Connection::emulateBoostersTimersChecking();
    EXPECT_EQ(Connection::load()["user"]["life"].integer(), 5);
    EXPECT_GT(Connection::load()["timestamp"].number(), 3e9);
    Connection::parseResponse(*rt::json::parse(R"({"timestamp": 4294967295})"));
    EXPECT_EQ(Timestamp::serverTime(), 4294967295u);
}

TEST_F(SavedProgress, NumberOfLevelStartsNeverDecreases) {
    for (const int level : {1, 1, 3}) User().addLevelToPlayed(level);
    User player;
    player.level_played = Connection::load()["user"]["level_played"];
    for (int i = 0; i < 2; ++i) player.addLevelToPlayed(3);
    rt::closeDataStores();
    Connection::parseResponse(Value::record({{"user", Value::record({{"level_played", Value::list({0, 4, 0, 1})}})}}));
    rt::closeDataStores();
    EXPECT_EQ(Connection::load()["user"]["level_played"], Value::list({0, 4, 0, 3}));
}

TEST_F(SavedProgress, SaveWithFewerWonLevelsIsRejected) {
    Connection::load();
    const auto record = [](Value levels, int level) {
        return Value::record({{"levels", std::move(levels)}, {"user", Value::record({{"level", level}, {"life", 5}})}});
    };
    EXPECT_FALSE(Connection::save(record(Value::list({Value::record({{"level_id", 1}}), Value::record({{"level_id", 2}})}), 9)));
    EXPECT_TRUE(Connection::save(record(Value::list({Value::record({{"level_id", 1}})}), 3)));
    EXPECT_EQ(Connection::load()["user"]["level"].integer(), 9);
    Connection::save(Value::record({{"user", Value::record({{"level", 7}})}, {"levels", "damaged"}}));
    EXPECT_EQ(Connection::load()["maxlevelreached"].integer(), 9);
    EXPECT_EQ(Connection::load()["levels"].size(), 2u);
}

TEST_F(SavedProgress, LastSavedProgressIsLoadedAfterCrash) {
    setLives(3, 0);
    Connection::load("vkm")["user"].set("coins", 70);
    Connection::save(Connection::load("vkm"), "vkm");
    Connection::load()["user"].set("coins", 999); // this change is lost, because nothing saves it
    rt::closeDataStores();
    EXPECT_EQ(Connection::load()["user"]["coins"].integer(), 30);
    EXPECT_EQ(Connection::load("vkm")["user"]["coins"].integer(), 70);
    Connection::load("../../etc/passwd");
    for (const std::string& store : rt::dataStores().names()) EXPECT_EQ(store.find(".."), std::string::npos);
}

TEST_F(SavedProgress, SavingAPhotoDoesNotSaveAnOpenTransaction) {
    const Connection::SaveTransaction unfinished;
    Connection::load()["user"].set("coins", 999);
    Connection::savePhoto(rt::Bitmap(3, 2));
    rt::closeDataStores(); // the game must load the save from the disk again
    EXPECT_EQ(Connection::load()["user"]["coins"].integer(), 30);
}

TEST_F(SavedProgress, StoredPhotoWithWrongSizeIsIgnored) {
    rt::Bitmap picture(3, 2);
    picture.fillRect({1, 0, 1, 1}, 0xFF8040);
    Connection::savePhoto(picture);
    rt::closeDataStores(); // the game must load the photo from the disk again
    ASSERT_TRUE(Connection::getPhoto());
    EXPECT_EQ(Connection::getPhoto()->readPixels(0, 0, 3, 2), picture.readPixels(0, 0, 3, 2));
    const Value photo = SharedManager::getSetting("as/photoSO", "photo");
    for (const auto& [width, height] : {std::pair{3, 3}, {0, 0}, {-3, -2}, {100000, 100000}}) {
        Value(photo).set("width", width);
        Value(photo).set("height", height);
        EXPECT_FALSE(Connection::getPhoto());
    }
}
