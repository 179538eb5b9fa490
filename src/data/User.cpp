#include "data/User.h"

#include "app/Main.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "runtime/anim/Time.h"
#include "server/Connection.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <ctime>
#include <optional>

namespace hollyfen {

namespace {

constexpr double maxAccountAgeSeconds = 4294967295; // the largest 32-bit number

// Converts a local date such as "2014-03-05 17:08:00" to Unix time. The time of day may be missing. Returns an empty value if the
// text is not a date.
std::optional<double> parseLocalTime(const std::string& text) {
    // Read the numbers. The text must contain at least the first three.
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    if (std::sscanf(text.c_str(), "%d-%d-%d %d:%d:%d", &year, &month, &day, &hour, &minute, &second) < 3) return {};

    // Check that this day exists. For example, there is no 30 February.
    const std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(unsigned(month)),
                                           std::chrono::day(unsigned(day))};
    if (!date.ok()) return {};

    // Convert the date. std::tm counts the months from 0 and the years from 1900.
    std::tm local{
        .tm_sec = second, .tm_min = minute, .tm_hour = hour, .tm_mday = day, .tm_mon = month - 1, .tm_year = year - 1900};
    local.tm_isdst = -1; // lets mktime() find out whether daylight saving time applies
    return double(std::mktime(&local));
}

} // namespace

// The server and the save describe the player with a record. This function returns a table that says where to store each member
// of the record. updateFromObject() uses the table whenever new data arrives.
std::vector<BaseData::Field> User::fields() {
    // Each of these functions creates one row of the table: the member's name, its type, and a function that stores its value.
    const auto integer = [](std::string_view name, int& member) {
        return Field{name, FieldType::Integer, [&member](const rt::Value& value) { member = value.integer(); }};
    };
    const auto integerWithSetter = [this](std::string_view name, void (User::*set)(int)) {
        return Field{name, FieldType::Integer, [this, set](const rt::Value& value) { (this->*set)(value.integer()); }};
    };
    const auto text = [](std::string_view name, std::string& member) {
        return Field{name, FieldType::Text, [&member](const rt::Value& value) { member = value.text(); }};
    };
    const auto listOrRecord = [](std::string_view name, FieldType type, rt::Value& member) { // shared with the record, not copied
        return Field{name, type, [&member](const rt::Value& value) { member = value; }};
    };

    // The table itself. The names are the same as in the server's answers.
    return {
        integerWithSetter("level", &User::setLevel),
        integerWithSetter("currentLevel", &User::setCurrentLevel),
        integerWithSetter("timeLeftForNewLife", &User::setTimeLeftForNewLife),
        integerWithSetter("coins", &User::setCoins),
        integerWithSetter("action_seeds", &User::setHasBoughtOfferPack), // 1: has bought a special offer ("seeds" means gold)
        integer("life", life),
        integer("max_life", max_life),
        integer("life_time", life_time),
        integer("first_vip", first_vip),
        integer("first_vip_duration", first_vip_duration),
        integer("score", score),
        integer("hero", hasPlayedBefore),
        integer("need_tutorial", need_tutorial),
        integer("friends_behind", friends_behind),
        integer("friends_list_actions", friends_list_actions),
        text("user_id", user_id),
        text("network_id", network_id),
        text("haveHelpOnJammedLevel", haveHelpOnJammedLevel),
        text("ab_test", ab_test),
        listOrRecord("mail_complete", FieldType::List, mail_complete),
        listOrRecord("tweet_list", FieldType::Record, tweet_list),
        listOrRecord("level_played", FieldType::List, level_played),
        {"register", FieldType::Text, [this](const rt::Value& value) { readRegistration(value); }},
    };
}

void User::updateFromObject(const rt::Value& source) {
    BaseData::updateFromObject(source);
    const int secondsUntilNewLife = source["my_time"].integer(); // 0 if the record does not contain this value
    if (secondsUntilNewLife != 0) setTimeLeftForNewLife(secondsUntilNewLife);
}

// Called when new data about the player arrives. `value` tells when the player has registered. It is either the date, for example
// "2014-03-05 17:08:00", or the number of seconds since then.
void User::readRegistration(const rt::Value& value) {
    const bool isDate = value.isText() && value.text().find('-') != std::string::npos;
    if (isDate) {
        const std::optional<double> registrationTime = parseLocalTime(value.text()); // empty if the date is invalid
        if (registrationTime) setSecondsSinceRegistration(rt::wallClock() - *registrationTime);
    } else {
        setSecondsSinceRegistration(value.number());
    }
}

void User::setSecondsSinceRegistration(double seconds) {
    registeredAt_ = std::floor(rt::wallClock()) - std::clamp(seconds, 0.0, maxAccountAgeSeconds);
}

std::uint32_t User::secondsSinceRegistration() const {
    if (!registeredAt_) return 0;
    const double seconds = std::floor(rt::wallClock()) - *registeredAt_;
    return std::uint32_t(std::clamp(seconds, 0.0, maxAccountAgeSeconds));
}

void User::setLevel(int level) {
    if (level <= Main::MAX_LVL_AVAILABLE) level_ = level;
}

int User::currentLevel() const { return currentLevel_ == unset ? level_ : int(currentLevel_); }

void User::setTimeLeftForNewLife(int seconds) { timeLeftForNewLife_ = std::min(seconds, DEFAULT_LIFE_REFILL_TIME); }

void User::setCoins(int coins) {
    Log::i("SET COINS old:", coins_, "new:", coins);
    coins_ = coins;
}

void User::setHasBoughtOfferPack(int bought) {
    if (hasBoughtOfferPack_ != 1) hasBoughtOfferPack_ = bought; // once the player has bought an offer, this does not change
}

double User::dayAfterRegister() const { return double(secondsSinceRegistration()) / Timestamp::DAY; }

// Called when the player starts a level. Counts how often the player has started each level.
void User::addLevelToPlayed(int number) {
    if (number < 0) return;

    // The index in the list `level_played` is the level's number. Make the list long enough, and then count this start.
    while (level_played.size() <= std::size_t(number)) level_played.push(0);
    rt::Value& startCount = level_played.items()[std::size_t(number)];
    startCount = startCount.integer() + 1;

    // Write the list into the save, which is the player's stored progress. `save` is constant, but it refers to shared data that
    // can be changed.
    const rt::Value save = Connection::load();
    save["user"].set("level_played", level_played);
    Connection::save(save);
}

bool User::isLevelPlayed(int number) const {
    if (number < 0) return false;
    const int startCount = level_played[std::size_t(number)].integer();
    return startCount > 1;
}

void User::addCoins(int amount) {
    Log::i("ADD COINS");
    const bool hasEnough = canAddCoins(amount); // `amount` can be negative
    setCoins(hasEnough ? coins_ + amount : 0);
}

} // namespace hollyfen
