#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "data/EmbeddedData.h"
#include "runtime/gpu/Bitmap.h"
#include "runtime/store/Stores.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"

using namespace hollyfen;
using rt::Value;

namespace {

class Save : public EmbeddedData {
protected:
    Save() {
        SharedManager::init();
        PellSocApi::init({});
    }
    // The guest's record as the last run left it some time ago.
    static Value left(int life, int secondsAgo) {
        const Value save = Connection::load();
        save["user"].set("life", life);
        save["user"].set("life_time", int(rt::wallClock()) - secondsAgo);
        return save;
    }
};

} // namespace

TEST_F(Save, ANewPlayerOwnsLivesGoldAndOneEntryForEachItem) {
    const Value save = Connection::load();
    EXPECT_EQ(save["user"]["level"].integer(), 1);
    EXPECT_EQ(save["user"]["life"].integer(), 5);
    EXPECT_EQ(save["user"]["coins"].integer(), 30);
    EXPECT_EQ(save["user_boosters"].size(), 12u);
    EXPECT_EQ(Connection::load()["user"]["my_time"].integer(), 0);
}

TEST_F(Save, LivesComeBackWhileTheGameIsClosed) {
    struct Case {
        int life, secondsAgo, lives, timeLeft;
    };
    for (const Case& each : {Case{2, 4000, 4, 500}, {3, 4000, 5, 0}, {3, 1000, 3, 500}, {3, -600, 3, 1500}, {5, 100, 5, 0}}) {
        const int before = left(each.life, each.secondsAgo)["user"]["life_time"].integer();
        const Value user = Connection::load()["user"];
        EXPECT_EQ(user["life"].integer(), each.lives) << each.life << " lives, " << each.secondsAgo;
        EXPECT_EQ(user["my_time"].integer(), each.timeLeft) << each.life << " lives, " << each.secondsAgo;
        EXPECT_EQ(user["life_time"].integer(), before + (each.secondsAgo == 4000 ? 3000
                                                         : each.secondsAgo < 0   ? each.secondsAgo
                                                                                 : 0));
    }
}

TEST_F(Save, TheNextLifeComesWhenTheServerSaysSo) {
    left(5, 700);
    Connection::parseResponse(
        rt::json::write(Value::record({{"user", Value::record({{"life", 2}, {"my_time", 500}})},
                                       {"timestamp", rt::wallClock() + 3600}}))); // the device's clock is late
    rt::app().pass(499);
    EXPECT_EQ(Connection::load()["user"]["life"].integer(), 2);
    rt::app().pass(1);
    EXPECT_EQ(Connection::load()["user"]["life"].integer(), 3);

    Connection::parseResponse(R"({"user": {"life": 5, "max_life": 5}})");
    Connection::parseResponse(R"({"user": {"life": 4}})"); // and nothing of the time
    rt::app().pass(1499);
    EXPECT_EQ(Connection::load()["user"]["life"].integer(), 4);
}

TEST_F(Save, ADamagedRecordLosesOnlyWhatIsDamaged) {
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
    Connection::parseResponse(R"({"levels": [null, {"level_id": 1}, {}, 5], "user_boosters": ["x", {"booster_id": "2"}]})");
    EXPECT_EQ(Connection::load()["levels"].size(), 1u);
    EXPECT_EQ(Connection::load()["user_boosters"].size(), 1u);
}

TEST_F(Save, TheClockMayShowAnyYear) {
    left(2, 0);
    rt::setWallClock(rt::wallClock() + 60.0 * 365 * 86400);
    Connection::emulateBoostersTimersChecking();
    EXPECT_EQ(Connection::load()["user"]["life"].integer(), 5);
    EXPECT_GT(Connection::load()["timestamp"].number(), 3e9);
    Connection::parseResponse(R"({"timestamp": 4294967295})");
    EXPECT_EQ(Timestamp::time(), 4294967295u);
}

TEST_F(Save, ARecordThatWouldLosePassedLevelsIsRefused) {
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

TEST_F(Save, AKillLeavesWhatWasSavedLastAndNothingOfOtherNetworks) {
    left(3, 0);
    Connection::load("vkm")["user"].set("coins", 70);
    Connection::save(Connection::load("vkm"), "vkm");
    Connection::load()["user"].set("coins", 999); // not saved
    rt::closeStores();
    EXPECT_EQ(Connection::load()["user"]["coins"].integer(), 30);
    EXPECT_EQ(Connection::load("vkm")["user"]["coins"].integer(), 70);
    Connection::load("../../etc/passwd");
    for (const std::string& store : rt::stores().names()) EXPECT_EQ(store.find(".."), std::string::npos);
}

TEST_F(Save, AStoredPictureOfTheWrongSizeIsNone) {
    rt::Bitmap picture(3, 2);
    picture.fillRect({1, 0, 1, 1}, 0xFF8040);
    Connection::savePhoto(picture);
    rt::closeStores(); // read again from the disk
    ASSERT_TRUE(Connection::getPhoto());
    EXPECT_EQ(Connection::getPhoto()->read(0, 0, 3, 2), picture.read(0, 0, 3, 2));
    const Value photo = SharedManager::getSetting("as/photoSO", "photo");
    for (const auto& [width, height] : {std::pair{3, 3}, {0, 0}, {-3, -2}, {100000, 100000}}) {
        Value(photo).set("width", width);
        Value(photo).set("height", height);
        EXPECT_FALSE(Connection::getPhoto());
    }
}
