#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace hollyfen {

class GameUtils {
public:
    // The chosen parts, each reduced only when the larger one is shown too: 90061 seconds give "25:01:01" without days.
    static std::string convertSecondsToTime(std::int64_t seconds, bool showDays = false, bool showHours = false,
                                            bool showMinutes = false, bool showSeconds = false,
                                            const std::string& separator = ":");
    static std::string getLifeTime(std::int64_t seconds); // "60:00"
    static std::string getFormatInt(std::int64_t number); // at least two digits

    // Whether so many bytes more leave a reserve free. If not, the player is told, and `onRefresh` follows the answer.
    static constexpr std::int64_t STORAGE_RESERVE = 30 << 20;
    static bool isAvailableStorageSpace(std::int64_t bytes, std::function<void()> onRefresh);

    // Takes every touch of the game's screens, during a purchase. 0: until activateGlobalTouch.
    static void deactivateGlobalTouch(double milliseconds = 0);
    static void activateGlobalTouch();

    static int getRandom(double max, double min = 0); // a whole number from min to min + max; the two ends come half as often
    static int randomize();                           // +1 or -1. To mix a list, use rt::Random::shuffle.
};

} // namespace hollyfen
