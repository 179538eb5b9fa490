#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace hollyfen {

class GameUtils {
public:
    struct ShownUnits {
        bool days = false, hours = false, minutes = false, seconds = false;
    };
    // Formats a duration in the chosen units. If the days are not shown, there can be more than 24 hours: "25:01:01".
    static std::string convertSecondsToTime(std::int64_t seconds, ShownUnits shown, const std::string& separator = ":");
    static std::string getLifeTime(std::int64_t seconds); // formats the time until the next life: "59:05"
    static std::string getFormatInt(std::int64_t number); // adds a leading zero to numbers below 10: "07"

    // Cuts the text into parts at each separator. For example, "31.12.1980" with '.' becomes "31", "12" and "1980".
    static std::vector<std::string> split(const std::string& text, char separator);

    static constexpr std::int64_t STORAGE_RESERVE = 30 << 20; // bytes
    // Returns true if the disk has space for `bytes` and STORAGE_RESERVE. Otherwise asks the player to free some space, and then
    // calls `onRefresh`.
    static bool isAvailableStorageSpace(std::int64_t bytes, std::function<void()> onRefresh);

    // Blocks all touches for the given time; 0: until activateGlobalTouch() is called. Does nothing if touches are already
    // blocked.
    static void deactivateGlobalTouch(double milliseconds = 0);
    static void activateGlobalTouch();

    // Returns a random integer from `min` to `min + max`. The smallest and the largest number are only half as likely as the
    // others.
    static int getRandom(double max, double min = 0);
    static int randomSign(); // returns +1 or -1 at random; to shuffle a list, use rt::Random::shuffle
};

} // namespace hollyfen
