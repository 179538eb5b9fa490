#include "data/EmbeddedData.h"

#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "data/UserBoosters.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"

using namespace hollyfen;
using rt::Value;

namespace {

constexpr int hour = 3600, day = 86400;

// Tests with a guest. The device's clock determines when the guest's amulets and subscriptions expire.
class Guest : public EmbeddedData {
protected:
    Guest() {
        SharedManager::init();
        PellSocApi::init({});
        Connection::auth();
    }
    static void giveExpiringItem(int id, int validity, int secondsLeft) {
        const auto now = std::int64_t(rt::wallClock());
        Value save = Connection::load();
        save.set("user_boosters",
                 Value::list({Value::record(
                     {{"booster_id", id}, {"count", 1}, {"days", secondsLeft}, {"buyTime", now - validity + secondsLeft}})}));
        Connection::save(save);
    }
    static int remainingSeconds() { return Connection::load()["user_boosters"][0]["days"].integer(); }
};

using ExpiringItems = Guest;
using ServerSettings = Guest;

} // namespace

TEST_F(ExpiringItems, AmuletLosesOneDayIfDeviceClockIsSetBack) {
    const int week = 7 * day;
    giveExpiringItem(ShopListItems::AMULET_OF_TIME, week, 3 * day);
    Connection::emulateBoostersTimersChecking();
    EXPECT_EQ(remainingSeconds(), 3 * day);
    rt::setWallClock(rt::wallClock() + 1000);
    Connection::emulateBoostersTimersChecking();
    EXPECT_EQ(remainingSeconds(), 3 * day - 1000);

    giveExpiringItem(ShopListItems::AMULET_OF_TIME, week, 3 * day);
    rt::setWallClock(rt::wallClock() - 2 * hour);
    Connection::emulateBoostersTimersChecking();
    EXPECT_EQ(remainingSeconds(), 2 * day);
    rt::setWallClock(rt::wallClock() + 600);
    Connection::emulateBoostersTimersChecking();
    EXPECT_EQ(remainingSeconds(), 2 * day - 2 * hour - 600);
    rt::setWallClock(rt::wallClock() + 2 * day);
    Connection::emulateBoostersTimersChecking();
    EXPECT_FALSE(UserBoosters::hasAmulet("106"));
}

TEST_F(ExpiringItems, AmuletKeepsRemainingTimeDespiteSmallClockCorrection) {
    giveExpiringItem(ShopListItems::AMULET_OF_TIME, 7 * day, 3 * day);
    Connection::emulateBoostersTimersChecking();
    // The game accepts that the clock is set back by one minute. If it is set back by two minutes, the amulet loses a day.
    for (int i = 0; i < 2; ++i) {
        rt::setWallClock(rt::wallClock() - 60);
        Connection::emulateBoostersTimersChecking();
        EXPECT_EQ(remainingSeconds(), i == 0 ? 3 * day + 60 : 2 * day + 60);
    }
}

TEST_F(ExpiringItems, AmuletKeepsRemainingTimeIfClockJumpsTo1970) {
    giveExpiringItem(ShopListItems::AMULET_OF_TIME, 7 * day, 3 * day);
    Connection::emulateBoostersTimersChecking();
    const double before = rt::wallClock();
    const int offer = Connection::load()["user"]["first_vip_duration"].integer();
    for (const int since : {0, 8 * day}) {
        rt::setWallClock(1000 + since); // an empty battery has reset the clock to the year 1970
        Connection::emulateBoostersTimersChecking();
        EXPECT_EQ(remainingSeconds(), 3 * day);
    }
    Connection::emulateBuy(ShopListItems::AMULET_OF_DESTRUCTION, {}, true);

    rt::setWallClock(before + hour);
    Connection::emulateBoostersTimersChecking();
    EXPECT_EQ(remainingSeconds(), 3 * day - hour);
    EXPECT_TRUE(UserBoosters::hasAmulet("107"));
    EXPECT_EQ(Connection::load()["user"]["first_vip_duration"].integer(), offer - hour);
    rt::setWallClock(before + 8 * day);
    Connection::emulateBoostersTimersChecking();
    EXPECT_FALSE(UserBoosters::hasAmulet("107"))
        << "the amulet that was bought while the clock was wrong must expire after a week";
}

TEST_F(ExpiringItems, AmuletBoughtWhileClockIsWrongStillExpires) {
    const std::string amulet = std::to_string(ShopListItems::AMULET_OF_DESTRUCTION); // lasts a week
    for (const int ahead : {20, 400}) {
        SCOPED_TRACE(fmt::format("the amulet is bought while the clock is {} days ahead", ahead));
        const double now = rt::wallClock();
        rt::setWallClock(now + ahead * day);
        if (ahead == 400) Connection::emulateBoostersTimersChecking();
        Connection::emulateBuy(ShopListItems::AMULET_OF_DESTRUCTION, {}, true);
        rt::setWallClock(now);
        Connection::emulateBoostersTimersChecking();
        EXPECT_TRUE(UserBoosters::hasAmulet(amulet));
        for (const int later : {8, 16}) {
            rt::setWallClock(now + later * day);
            Connection::emulateBoostersTimersChecking();
        }
        EXPECT_FALSE(UserBoosters::hasAmulet(amulet));
    }
}

TEST_F(ExpiringItems, OneDaySubscriptionLastsOneDay) {
    const auto now = std::int64_t(rt::wallClock());
    Connection::parseResponse(Value::record(
        {{"user_boosters", Value::list({Value::record({{"booster_id", 113}, {"count", 1}, {"days", day}, {"buyTime", now}})})}}));
    rt::setWallClock(rt::wallClock() + hour);
    Connection::emulateBoostersTimersChecking();
    EXPECT_EQ(remainingSeconds(), day - hour);
}

// The server's list can contain subscriptions that have expired, and subscriptions without a purchase time.
TEST_F(ExpiringItems, LongerOfTwoSubscriptionsIsKept) {
    const auto now = std::int64_t(rt::wallClock());
    const auto of = [](int id, int count, int days, std::int64_t buyTime) {
        return Value::record({{"booster_id", id}, {"count", count}, {"days", days}, {"buyTime", buyTime}});
    };
    const struct {
        const char* what;
        Value one, other;
        int left;
    } cases[] = {{"the player has never had the other subscription", of(113, 1, day, 0), of(110, 0, 0, 0), day},
                 {"the other subscription has expired", of(113, 1, day, now), of(110, 0, 0, now - 16 * day), day},
                 {"the other subscription is longer", of(113, 1, day, now), of(110, 1, 20 * day, 0), 20 * day}};
    for (const auto& [what, one, other, left] : cases)
        for (const Value& list : {Value::list({one.copy(), other.copy()}), Value::list({other.copy(), one.copy()})}) {
            Connection::parseResponse(Value::record({{"user_boosters", list}}));
            Connection::emulateBoostersTimersChecking();
            EXPECT_EQ(UserBoosters::getCountById(ShopListItems::VIP_SUBSCRIPTION), left) << what;
        }
}

TEST_F(ExpiringItems, FirstSubscriptionOfAPlayerLastsTwoWeeks) {
    giveExpiringItem(ShopListItems::VIP_SUBSCRIPTION, 14 * day, 5);
    Value(Connection::load()["user_boosters"][0]).set("first_vip", 1);
    Connection::emulateBoostersTimersChecking();
    EXPECT_EQ(remainingSeconds(), 5);
    rt::setWallClock(rt::wallClock() + 5);
    Connection::emulateBoostersTimersChecking();
    EXPECT_EQ(remainingSeconds(), 0);
    EXPECT_EQ(Connection::load()["user_boosters"][0]["first_vip"].integer(), 0);
}

TEST_F(Guest, GetsFreeBoosterAfterADay) {
    giveExpiringItem(ShopListItems::AMULET_OF_TIME, 7 * day, 7 * day);
    const auto hearNews = [] { Connection::parseResponse(*rt::json::parse(R"({"instance": 1})")); };
    Connection::parseResponse(Value::record({{"user_boosters", Connection::load()["user_boosters"].copy()}}));
    EXPECT_EQ(Connection::load()["boosters_timers"].size(), 4u);
    rt::setWallClock(rt::wallClock() + 24 * hour - 1);
    hearNews();
    EXPECT_EQ(UserBoosters::getCountById(ShopListItems::BOOST_PICK), -1);
    rt::setWallClock(rt::wallClock() + 12 * hour + 1); // now 36 hours after the start: the second free booster is due, too
    hearNews();
    hearNews();
    EXPECT_EQ(UserBoosters::getCountById(ShopListItems::BOOST_PICK), 1);
    EXPECT_EQ(UserBoosters::getCountById(ShopListItems::BOOST_PLUS_1), 1);
    EXPECT_EQ(Connection::load()["boosters_timers"].size(), 2u);
}

TEST_F(Guest, LoadingTheSaveDoesNotChangeIt) {
    Connection::load()["levels"].push("damaged");
    Connection::load()["user"].set("hero", -1);
    Connection::auth();
    Connection::emulateBoostersTimersChecking();
    EXPECT_EQ(Connection::load()["levels"].size(), 1u);
    EXPECT_EQ(Connection::load()["user"]["hero"].integer(), -1);
}

TEST_F(ServerSettings, MissingSettingsKeepTheirPreviousValues) {
    Connection::getUrlsFromJson(*rt::json::parse(
        R"({"mobile": "http://127.0.0.1:9/a", "soc": {"vk": "http://127.0.0.1:9/vk"}, "is_new_vip": true, "functionality": {}})"));
    Connection::getUrlsFromJson(
        *rt::json::parse(R"({"soc": {"vk": 5}, "is_new_vip": false, "functionality": {"is_enable_quests": true}})"));
    EXPECT_EQ(Connection::MOBILE_BACKEND, "http://127.0.0.1:9/a");
    EXPECT_EQ(Connection::SOCIAL_BACKEND_VK, "http://127.0.0.1:9/vk");
    EXPECT_TRUE(SharedManager::getSetting("is_new_vip", "vip").boolean());
    EXPECT_TRUE(SharedManager::getSetting(SharedManager::KEY_COOKIES, "is_quests").boolean());
    EXPECT_FALSE(Connection::IS_PACKS_ENABLE);
    Connection::getUrlsFromJson(*rt::json::parse(R"({"soc": {"vk": "", "ok": ""}})"));
    EXPECT_EQ(Connection::SOCIAL_BACKEND_VK, "");
    Log::writeBufferToFile();
    EXPECT_NE(Log::getLoggerData()["log"].text().find("switched off by the host :: soc vk"), std::string::npos);
    EXPECT_THROW(Connection::getUrlsFromJson("<html>"), std::runtime_error);
    EXPECT_EQ(Connection::pingUrl(Value::record({{"internet", "a"}, {"internet_static", ""}})), "a");
}
