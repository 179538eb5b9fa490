#include "runtime/anim/Time.h"

#include <atomic>
#include <chrono>
#include <ctime>

namespace rt {
namespace {

// Some members are atomic, because any thread may call gameTime() and wallClock().
struct TimeState {
    std::atomic<Ticks> gameTime = 0;
    std::uint64_t stepCount = 0;
    bool isStepRunning = false;
    std::atomic<bool> wallClockFollowsGameTime = false;
    std::atomic<double> wallClockOffset = 0; // wallClock() minus wallClockWithoutOffset()
} timeState;

double systemClock() { return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count(); }

// Returns the time of the clock that wallClock() follows, in seconds. This is usually the system clock. In tests, it is the game
// time: if a test plays an hour of game time within seconds, the game's date and time also advance by an hour.
double wallClockWithoutOffset() { return timeState.wallClockFollowsGameTime ? seconds(timeState.gameTime) : systemClock(); }

} // namespace

Ticks gameTime() { return timeState.gameTime; }
double gameMilliseconds() { return double(timeState.gameTime) / double(ticksPerMillisecond); }
double wallClock() { return wallClockWithoutOffset() + timeState.wallClockOffset; }
void setWallClock(double seconds) { timeState.wallClockOffset = seconds - wallClockWithoutOffset(); }

// Returns how far the player's local time is ahead of UTC, in minutes. For example, returns 120 for UTC+2.
int timeZoneMinutes() {
    const auto time = std::time_t(wallClock()); // the result depends on the date, because of daylight saving time
    std::tm local{};
    localtime_r(&time, &local);
    return int(local.tm_gmtoff / 60); // tm_gmtoff is in seconds
}

namespace steps {

void beginStep(Ticks time) {
    timeState.gameTime += time;
    ++timeState.stepCount;
    timeState.isStepRunning = true;
}

void endStep() { timeState.isStepRunning = false; }

// Game steps are numbered from 1. So 0 means that no step is running.
std::uint64_t currentStepNumber() { return timeState.isStepRunning ? timeState.stepCount : 0; }

// The wall clock is the date and time of day that the game uses. Usually, it follows the system clock. Tests call this function
// with `true`, and the wall clock then follows the game time. So a test can play an hour of game time within seconds, and the
// game's date and time also advance by an hour.
void makeWallClockFollowGameTime(bool on) {
    if (on == timeState.wallClockFollowsGameTime) return;
    const double currentTime = wallClock();
    timeState.wallClockFollowsGameTime = on;
    if (on)
        setWallClock(currentTime); // the game time starts at 0, but the wall clock must continue at the current time
    else
        timeState.wallClockOffset = 0; // the system clock already shows the right time
}

} // namespace steps
} // namespace rt
