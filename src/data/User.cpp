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

constexpr double maxAccountAgeSeconds = 4294967295; // seconds

// Converts a local date such as "2014-03-05 17:08:00" to Unix time. The time of day may be missing.
std::optional<double> parseLocalTime(const std::string& text) {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    if (std::sscanf(text.c_str(), "%d-%d-%d %d:%d:%d", &year, &month, &day, &hour, &minute, &second) < 3) return {};
    const std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(unsigned(month)),
                                           std::chrono::day(unsigned(day))};
    if (!date.ok()) return {};
    std::tm local{
        .tm_sec = second, .tm_min = minute, .tm_hour = hour, .tm_mday = day, .tm_mon = month - 1, .tm_year = year - 1900};
    local.tm_isdst = -1; // lets mktime() find out whether daylight saving time applies
    return double(std::mktime(&local));
}

} // namespace

std::vector<BaseData::Field> User::fields() {
    const auto integer = [](std::string_view name, int& field) {
        return Field{name, FieldType::Integer, [&field](const rt::Value& value) { field = value.integer(); }};
    };
    const auto text = [](std::string_view name, std::string& field) {
        return Field{name, FieldType::Text, [&field](const rt::Value& value) { field = value.text(); }};
    };
    const auto shared = [](std::string_view name, FieldType kind, rt::Value& field) {
        return Field{name, kind, [&field](const rt::Value& value) { field = value; }};
    };
    const auto ruled = [this](std::string_view name, void (User::*set)(int)) {
        return Field{name, FieldType::Integer, [this, set](const rt::Value& value) { (this->*set)(value.integer()); }};
    };
    return {
        ruled("level", &User::setLevel),
        ruled("currentLevel", &User::setCurrentLevel),
        ruled("timeLeftForNewLife", &User::setTimeLeftForNewLife),
        ruled("coins", &User::setCoins),
        ruled("action_seeds", &User::setHasBoughtOfferPack),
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
        shared("mail_complete", FieldType::List, mail_complete),
        shared("tweet_list", FieldType::Record, tweet_list),
        shared("level_played", FieldType::List, level_played),
        {"register", FieldType::Text, [this](const rt::Value& value) { readRegistration(value); }},
    };
}

void User::updateFromObject(const rt::Value& source) {
    BaseData::updateFromObject(source);
    if (const int left = source["my_time"].integer()) setTimeLeftForNewLife(left);
}

// `value` is the date of the player's registration, or the number of seconds since then.
void User::readRegistration(const rt::Value& value) {
    const std::string text = value.text();
    if (value.isText() && text.find('-') != std::string::npos) {
        if (const auto moment = parseLocalTime(text)) setSecondsSinceRegistration(rt::wallClock() - *moment);
    } else {
        setSecondsSinceRegistration(value.number());
    }
}

void User::setSecondsSinceRegistration(double seconds) {
    registeredAt_ = std::floor(rt::wallClock()) - std::clamp(seconds, 0.0, maxAccountAgeSeconds);
}

std::uint32_t User::secondsSinceRegistration() const {
    return registeredAt_ ? std::uint32_t(std::clamp(std::floor(rt::wallClock()) - *registeredAt_, 0.0, maxAccountAgeSeconds)) : 0;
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
    if (hasBoughtOfferPack_ != 1) hasBoughtOfferPack_ = bought;
}

double User::dayAfterRegister() const { return double(secondsSinceRegistration()) / Timestamp::DAY; }

void User::addLevelToPlayed(int number) {
    if (number < 0) return;
    while (level_played.size() <= std::size_t(number)) level_played.push(0);
    rt::Value& count = level_played.items()[std::size_t(number)];
    count = count.integer() + 1;
    const rt::Value save = Connection::load();
    save["user"].set("level_played", level_played);
    Connection::save(save);
}

bool User::isLevelPlayed(int number) const { return number >= 0 && level_played[std::size_t(number)].integer() > 1; }

void User::addCoins(int amount) {
    Log::i("ADD COINS");
    setCoins(canAddCoins(amount) ? coins_ + amount : 0);
}

} // namespace hollyfen
