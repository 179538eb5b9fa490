#include "base/GameUtils.h"

#include "base/StorageAlerts.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Random.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Stage.h"
#include "runtime/store/Files.h"

#include <cmath>

namespace hollyfen {
namespace {

constexpr std::int64_t megabyte = 1 << 20;

// An invisible object that receives all touches on the game, so that nothing behind it reacts.
class TouchBlocker : public rt::Quad {
public:
    TouchBlocker() : Quad(1, 1, 0xff0000) { setAlpha(0); }
    DisplayObject* hitTest(rt::Point) override { return canBeHit() ? this : nullptr; }
};
rt::Weak<TouchBlocker> touchBlocker;
rt::TimerId touchUnblockTimer = 0;

} // namespace

std::vector<std::string> GameUtils::split(const std::string& text, char separator) {
    std::vector<std::string> parts(1); // begins with one empty part
    for (const char letter : text) {
        if (letter == separator)
            parts.emplace_back(); // begins the next part
        else
            parts.back() += letter;
    }
    return parts;
}

std::string GameUtils::getFormatInt(std::int64_t number) { return (number < 10 ? "0" : "") + std::to_string(number); }

// Converts a duration to a text that the player sees, for example 3661 seconds to "01:01:01". `shown`: the units that the text
// contains
std::string GameUtils::convertSecondsToTime(std::int64_t seconds, ShownUnits shown, const std::string& separator) {
    std::string text;

    // Adds a number to the text, with the separator before it if necessary.
    const auto add = [&](const std::string& part) { text += (text.empty() ? "" : separator) + part; };

    // The whole duration in days, in hours and in minutes.
    const std::int64_t days = seconds / Timestamp::DAY, hours = seconds / Timestamp::HOUR, minutes = seconds / Timestamp::MINUTE;

    // Each unit only shows the rest that the next larger unit does not show. For example, 90 minutes are "90" if only minutes are
    // shown, and "01:30" if hours and minutes are shown.
    if (shown.days) add(std::to_string(days));
    if (shown.hours) add(getFormatInt(shown.days ? hours % 24 : hours));
    if (shown.minutes) add(getFormatInt(shown.hours ? minutes % 60 : minutes));
    if (shown.seconds) add(getFormatInt(shown.minutes ? seconds % 60 : seconds));
    return text;
}

std::string GameUtils::getLifeTime(std::int64_t seconds) {
    return getFormatInt(seconds / Timestamp::MINUTE) + ":" + getFormatInt(seconds % Timestamp::MINUTE);
}

// Called before a download. Returns true if the disk has enough space for `bytes`, and for a reserve of 30 MB. Otherwise, asks
// the player to free some space, and calls `onRefresh` when the player has closed this alert.
bool GameUtils::isAvailableStorageSpace(std::int64_t bytes, std::function<void()> onRefresh) {
    const std::int64_t needed = bytes + STORAGE_RESERVE, available = rt::storage().freeSpace();

    // Write both numbers to the log in megabytes.
    const std::int64_t neededMegabytes = (needed + megabyte - 1) / megabyte; // rounded up
    const std::string figures =
        fmt::format("Available space = {}mb | need space = {}mb.", double(available) / megabyte, neededMegabytes);

    if (available >= needed) {
        Log::add("[GameUtils] isAvailableStorageSpace :: Storage space is available!", figures);
        return true;
    }

    Log::add("[GameUtils] isAvailableStorageSpace :: Disk is full!", figures);
    StorageAlerts::showDiskFull(needed, std::move(onRefresh));
    return false;
}

void GameUtils::deactivateGlobalTouch(double milliseconds) {
    Log::add("[GameUtils] deactivateGlobalTouch :: Touch quad is", bool(touchBlocker));
    if (touchBlocker) return;
    touchBlocker = rt::stage().content().add(rt::make<TouchBlocker>()).get();
    if (milliseconds > 0)
        touchUnblockTimer = rt::timers().afterMilliseconds(milliseconds, touchBlocker.get(), activateGlobalTouch);
}

void GameUtils::activateGlobalTouch() {
    Log::add("[GameUtils] activateGlobalTouch :: Touch quad is", bool(touchBlocker));
    if (!touchBlocker) return;
    rt::timers().cancel(touchUnblockTimer);
    touchBlocker->dispose();
}

// Returns a random integer from `min` to `min + max`.
int GameUtils::getRandom(double max, double min) {
    const double random = min + rt::visualRandom().fraction() * max;
    return int(std::floor(random + 0.5)); // rounded
}

int GameUtils::randomSign() { return rt::visualRandom().fraction() > 0.5 ? 1 : -1; }

} // namespace hollyfen
