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
double wallClockWithoutOffset() { return timeState.wallClockFollowsGameTime ? seconds(timeState.gameTime) : systemClock(); }

} // namespace

Ticks gameTime() { return timeState.gameTime; }
double gameMilliseconds() { return double(timeState.gameTime) / double(ticksPerMillisecond); }
double wallClock() { return wallClockWithoutOffset() + timeState.wallClockOffset; }
void setWallClock(double seconds) { timeState.wallClockOffset = seconds - wallClockWithoutOffset(); }

int timeZoneMinutes() {
    const auto time = std::time_t(wallClock());
    std::tm local{};
    localtime_r(&time, &local);
    return int(local.tm_gmtoff / 60);
}

namespace steps {

void begin(Ticks time) {
    timeState.gameTime += time;
    ++timeState.stepCount;
    timeState.isStepRunning = true;
}

void end() { timeState.isStepRunning = false; }

// Game steps are numbered from 1. So 0 means that no step is running.
std::uint64_t currentNumber() { return timeState.isStepRunning ? timeState.stepCount : 0; }

void makeWallClockFollowGameTime(bool on) {
    if (on == timeState.wallClockFollowsGameTime) return;
    const double currentTime = wallClock();
    timeState.wallClockFollowsGameTime = on;
    if (on)
        setWallClock(currentTime); // game time starts at 0, so an offset is needed to get the current date
    else
        timeState.wallClockOffset = 0; // the system clock already shows the current date
}

} // namespace steps
} // namespace rt
