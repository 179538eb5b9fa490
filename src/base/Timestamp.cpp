#include "base/Timestamp.h"

#include "base/lang/LangManager.h"
#include "runtime/anim/Time.h"

#include <cmath>
#include <fmt/format.h>

namespace hollyfen {
namespace {

std::int64_t serverOffset = 0; // seconds by which the device's clock is ahead of the server's clock

} // namespace

void Timestamp::setTime(std::uint32_t serverSeconds) { serverOffset = std::int64_t(rt::wallClock()) - serverSeconds; }

std::uint32_t Timestamp::serverTime() { return std::uint32_t(std::int64_t(rt::wallClock()) - serverOffset); }

std::string Timestamp::formatTime(double seconds) {
    const auto whole = std::int64_t(std::floor(std::max(seconds, 0.0)));
    return fmt::format("{}:{:02}:{:02}", whole / HOUR, whole % HOUR / MINUTE, whole % MINUTE);
}

// Formats a duration for the player in words, with at most two units: "1 day 2 hours", "2 hours 5 minutes" or "5 minutes".
std::string Timestamp::formatTimeShort(double seconds) {
    // Split the duration. For example, 93900 seconds are 1 day, 2 hours and 5 minutes.
    const auto whole = std::int64_t(std::max(seconds, 0.0));
    const int days = int(whole / DAY), hours = int(whole % DAY / HOUR), minutes = int(whole % HOUR / MINUTE);

    // These functions add the unit to each number, in the player's language. For example, getDays(2) returns only "days".
    const auto daysText = [days] { return fmt::format("{} {}", days, LangManager::getDays(days)); };
    const auto hoursText = [hours] { return fmt::format("{} {}", hours, LangManager::getHour(hours)); };
    const auto minutesText = [minutes] { return fmt::format("{} {}", minutes, LangManager::getMinutes(minutes)); };

    // Begin with the largest unit that the duration contains.
    if (days > 0) return daysText() + " " + hoursText();
    if (hours > 0) return hoursText() + " " + minutesText();
    return minutesText();
}

std::string Timestamp::getDateInDays(double seconds) {
    const int days = int(std::ceil(std::max(seconds, 0.0) / DAY));
    return fmt::format("{} {}", days, LangManager::getDays(days));
}

} // namespace hollyfen
