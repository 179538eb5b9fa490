#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace hollyfen {

class GameUtils {
public:
    // Formats the chosen units. If the days are left out, the hours include them: 90061 seconds give "25:01:01".
    static std::string convertSecondsToTime(std::int64_t seconds, bool showDays = false, bool showHours = false,
                                            bool showMinutes = false, bool showSeconds = false,
                                            const std::string& separator = ":");
    static std::string getLifeTime(std::int64_t seconds); // minutes and seconds: "60:00"
    static std::string getFormatInt(std::int64_t number); // at least two digits

    // Returns true if the disk has space for `bytes` and a reserve. If not, an alert asks the player to free some space;
    // `onRefresh` is called when they close the alert.
    static constexpr std::int64_t STORAGE_RESERVE = 30 << 20;
    static bool isAvailableStorageSpace(std::int64_t bytes, std::function<void()> onRefresh);

    // Blocks all touches on the game's screens for the given time. If the time is 0, blocks them until activateGlobalTouch() is
    // called.
    static void deactivateGlobalTouch(double milliseconds = 0);
    static void activateGlobalTouch();

    // Returns an integer from min to min + max. The smallest and the largest are only half as likely as the others.
    static int getRandom(double max, double min = 0);
    static int randomize(); // +1 or -1. To shuffle a list, use rt::Random::shuffle.
};

} // namespace hollyfen
