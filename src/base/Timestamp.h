#pragma once

#include <cstdint>
#include <string>

namespace hollyfen {

// The game server's time in seconds since 1970, and functions that format durations.
class Timestamp {
public:
    static constexpr int MINUTE = 60, HOUR = 60 * MINUTE, DAY = 24 * HOUR;

    static void setTime(std::uint32_t serverSeconds);
    static std::uint32_t time();

    static std::string formatTime(double seconds);      // "1:02:05"
    static std::string formatTimeShort(double seconds); // the two largest units in words
    static std::string getDateInDays(double seconds);   // in days, rounded up
};

} // namespace hollyfen
