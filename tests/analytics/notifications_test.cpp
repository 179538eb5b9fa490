#include "play/WorldTest.h"

#include "analytics/notifications/CorvidCoreMobile.h"
#include "analytics/notifications/ReminderPlan.h"
#include "base/SharedManager.h"
#include "data/SeedPacksList.h"
#include "quests/QuestManager.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"

#include <cmath>

using namespace hollyfen;

namespace {

constexpr int hour = 3600, day = 24 * hour;

struct Notifications : WorldTest {
    double midnight = 0; // start of the current day in the player's time zone

    void setTime(double hours) {
        const double zone = rt::timeZoneMinutes() * 60;
        midnight = std::floor((rt::wallClock() + zone) / day) * day - zone;
        rt::setWallClock(midnight + hours * hour);
    }
    // Returns the id and the time of a notification as a text. For example, "310 +1 9:30, " means: id 310, tomorrow at 9:30.
    std::string notificationText(int id, double at) const {
        const int minutes = int(std::lround((at - midnight) / 60));
        return fmt::format("{} +{} {}:{:02}, ", id, minutes / (24 * 60), minutes / 60 % 24, minutes % 60);
    }
    std::string notificationsAfterLeaving() {
        driver.sendToBackground();
        std::string all;
        for (const auto& [id, notice] : driver.fakeDevice.notifications->scheduled) all += notificationText(id, notice.time);
        driver.bringToForeground();
        driver.run(2);
        EXPECT_TRUE(driver.fakeDevice.notifications->scheduled.empty())
            << "all notifications must be cancelled when the player returns to the game";
        return all;
    }
};

} // namespace

TEST_F(Notifications, RemindersAreThreeHoursApartAndNeverAtNight) {
    const struct {
        std::vector<double> wishes; // the requested times of the reminders, in hours after noon
        const char* plan;
    } cases[] = {{{10.5}, "0 +1 9:30, "},
                 {{15.25}, "0 +1 9:15, "},
                 {{8, 6, 7}, "1 +0 18:00, 2 +0 21:00, "},
                 {{9, 9.5}, "0 +0 21:00, "},
                 {{12, 12, 30}, "0 +1 9:00, 1 +1 12:00, 2 +1 18:00, "}};
    driver.start();
    setTime(12);
    for (const auto& [wishes, expected] : cases) {
        ReminderPlan plan;
        for (int id = 0; const double hours : wishes) plan.add(id++, plan.timeTrim(std::int64_t(hours * hour)));
        std::string made;
        for (const auto& [id, seconds] : plan.reminders()) made += notificationText(id, rt::wallClock() + double(seconds));
        EXPECT_EQ(made, expected);
    }
}

TEST(ReminderHoursTest, DaylightSavingChangeDoesNotMoveRemindersIntoTheNight) {
    const char* const zone = std::getenv("TZ");
    const std::string before = zone ? zone : "";
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    // At the time `now`, the game requests a reminder in `wish` seconds. This would be before 9:00 or after 22:00. So the
    // reminder must appear at the time `rings`, which is the next 9:30.
    constexpr struct {
        std::int64_t now, wish, rings;
    } cases[] = {{1792395000, 7 * day, 1793003400},        // a reminder for 8:30, one day after the change to winter time
                 {1774297800, 7 * day, 1774942200},        // a reminder for 22:30, one day after the change to summer time
                 {1792836000, 21 * hour / 2, 1792917000}}; // a reminder for 22:30, in the night of the change to winter time
    for (const auto& [now, wish, rings] : cases) {
        rt::setWallClock(double(now));
        EXPECT_EQ(now + ReminderPlan().timeTrim(wish), rings);
    }
    zone ? setenv("TZ", before.c_str(), 1) : unsetenv("TZ");
}

TEST_F(Notifications, GameStartsDespiteFailingNotificationModule) {
    struct Broken : rt::scripted::Notifications {
        bool supported() const override { throw std::runtime_error("no service"); }
    };
    rt::Device device = rt::device();
    device.notifications = std::make_shared<Broken>();
    rt::replaceDevice(device);
    start();
}

TEST_F(Notifications, QuestRemindersDueAtNightMoveToNextDay) {
    driver.preparations.push_back([] {
        SeedPacksList::initList(*rt::json::parse(R"({"0": {"id": "30", "action": "1"}, "1": {"id": "100", "action": "1"}})"));
    });
    startAsGuest(20, 101);
    setTime(21);
    Connection::IS_QUESTS_ENABLE = QuestManager::isQuestNew = QuestManager::isQuestDone = true;
    Main::player.setSecondsSinceRegistration(8 * day);
    rt::Value user = Connection::load()["user"]; // when the player leaves the game, the number of lives is read from the save
    user.set("life", 1);
    user.set("life_time", std::int64_t(rt::wallClock()) - 900);
    // The game drops the reminder about the player's gold, because this reminder would appear at midnight, three hours after the
    // reminder with the id 100. At night, only the notification about full lives (id 310) may appear.
    EXPECT_EQ(notificationsAfterLeaving(), "100 +7 21:00, 200 +3 21:00, 210 +1 9:00, 220 +1 12:00, 230 +1 15:00, 310 +0 22:25, ");
}

TEST_F(Notifications, PlayerAndServerCanDisableReminderTypes) {
    startAsGuest(20, 101);
    QuestManager::isQuestNew = true;
    const struct {
        bool quests;      // true if the quests are enabled
        int unticked;     // number of the row that the player has switched off in the settings
        const char* plan; // the notifications that must be scheduled
    } cases[] = {{true, 0, "100 +7 10:00, 110 +7 13:00, 200 +3 10:00, 210 +0 13:00, "},
                 {true, 2, "100 +7 10:00, 110 +7 13:00, 200 +3 10:00, "},
                 {true, 3, "100 +7 10:00, 200 +3 10:00, 210 +0 13:00, "},
                 {true, 4, ""},
                 {false, 2, "100 +7 10:00, 200 +3 10:00, "},
                 {false, 3, ""}};
    for (const auto& [quests, unticked, plan] : cases) {
        setTime(10);
        Connection::IS_QUESTS_ENABLE = quests;
        SharedManager::clear(SharedManager::KEY_PUSH);
        SharedManager::setSetting(SharedManager::KEY_PUSH, "checkBox_" + std::to_string(unticked), true);
        EXPECT_EQ(notificationsAfterLeaving(), plan)
            << "with quests " << (quests ? "enabled" : "disabled") << " and row " << unticked << " switched off";
    }

    SharedManager::clear(SharedManager::KEY_PUSH);
    world.serverData("localpush").set("100", rt::Value::record({{"on", false}}));
    world.serverData("localpush").set("200", rt::Value::record({{"on", "0"}}));
    Connection::LOCALPUSH_URL = world.url("/collect/localpush");
    CorvidCoreMobile::instance().loadConfig();
    driver.run(0.1);
    setTime(10);
    EXPECT_EQ(notificationsAfterLeaving(), "110 +7 13:00, 200 +3 10:00, ");
}
