#pragma once

#include <cstdint>
#include <string>

namespace hollyfen {

// The game server's time in seconds since 1970, and functions that format durations.
class Timestamp {
public:
    static constexpr int MINUTE = 60, HOUR = 60 * MINUTE, DAY = 24 * HOUR;

    static void setTime(std::uint32_t serverSeconds);
    static std::uint32_t serverTime();

    static std::string formatTime(double seconds);      // for example "1:02:05"
    static std::string formatTimeShort(double seconds); // for example "1 day 2 hours", "2 hours 5 minutes" or "5 minutes"
    static std::string getDateInDays(double seconds);   // for example "3 days"; rounded up
};

} // namespace hollyfen
