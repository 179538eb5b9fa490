#include "data/EmbeddedData.h"

#include "runtime/anim/Time.h"

using namespace hollyfen;
using rt::Value;
using PlayerTest = EmbeddedData;

TEST_F(PlayerTest, UpdateIgnoresUnknownAndInvalidFields) {
    User user;
    user.update(Value::record(
        {{"level", 12}, {"coins", "30"}, {"life", 4}, {"user_id", 77}, {"tweet_list", Value::record({{"3", 1.5e12}})}}));
    user.update(Value::record({{"level", 121}, // invalid, because the last level is 120
                               {"coins", Value::list()},
                               {"life", "many"},
                               {"user_id", nullptr},
                               {"tweet_list", 5},
                               {"seeds", 99},
                               {"timeLeftForNewLife", 4000}}));
    EXPECT_EQ(user.level(), 12);
    EXPECT_EQ(user.currentLevel(), 12);
    EXPECT_EQ(user.coins(), 30);
    EXPECT_EQ(user.life, 4);
    EXPECT_EQ(user.user_id, "77");
    EXPECT_TRUE(user.tweet_list.has("3"));
    EXPECT_EQ(user.timeLeftForNewLife(), 1500);

    user.update(Value::record({{"my_time", 700}, {"action_seeds", 1}}));
    user.update(Value::record({{"my_time", 0}, {"action_seeds", 0}}));
    EXPECT_EQ(user.timeLeftForNewLife(), 700);
    EXPECT_FALSE(user.canBuyActionCoinsPack());
}

TEST_F(PlayerTest, AccountAgeIsNeverNegative) {
    const struct {
        const char* text; // the local time of the registration, or the number of seconds since the registration
        double age;       // the expected age of the account in seconds, at 12:00 local time on 5 March 2026
    } cases[] = {{"2026-03-05 11:58:20", 100}, {"2026-03-05", 43200}, {"2026-03-06 12:00:00", 0}, {"3600", 3600}, {"soon", 0}};
    rt::setWallClock(1772712000.0);
    rt::setWallClock(1772712000.0 - rt::timeZoneMinutes() * 60);
    for (const auto& [text, age] : cases) {
        User user;
        user.update(Value::record({{"register", text}}));
        EXPECT_NEAR(user.secondsSinceRegistration(), age, 1) << "registration: " << text;
    }
}

TEST_F(PlayerTest, AccountAgeRespectsDaylightSavingTime) {
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    tzset();
    rt::setWallClock(1767870000.0); // 8 January 2026, 12:00, in this time zone
    User user;
    user.update(Value::record({{"register", "2025-07-08 12:00:00"}}));
    EXPECT_NEAR(user.secondsSinceRegistration(), 184 * 86400 + 3600, 1);
}

TEST_F(PlayerTest, LevelCountsAsPlayedAfterItsSecondStart) {
    User user;
    user.addLevelToPlayed(3);
    EXPECT_FALSE(user.isLevelPlayed(3));
    user.addLevelToPlayed(3);
    EXPECT_TRUE(user.isLevelPlayed(3));
    EXPECT_FALSE(user.isLevelPlayed(2));
    EXPECT_FALSE(user.isLevelPlayed(40));
}
