#pragma once

#include <cstdint>

namespace rt {

// Time is counted in whole units, so that a 500 ms timer and a 0.5 s tween started together land in the same frame.
using Ticks = std::int64_t;
constexpr Ticks ticksPerSecond = 60'000;
constexpr Ticks ticksPerMillisecond = 60;
constexpr Ticks ticksPerFrame = 1'000; // the game takes 60 steps a second
constexpr Ticks ticks(double seconds) { return Ticks(seconds * double(ticksPerSecond) + (seconds < 0 ? -0.5 : 0.5)); }
constexpr double seconds(Ticks t) { return double(t) / double(ticksPerSecond); }

Ticks now();           // time since the start, as the game has lived it; timers go on in the background
double milliseconds(); // the same in milliseconds
double wallClock();    // seconds since 1970, UTC; stepped with the game when a test drives it
void setWallClock(double seconds);
int timeZoneMinutes(); // minutes east of UTC

// For the frame loop. `now()` stands still during a step, and what starts in one step first moves in the next: clocks ask for
// that.
namespace steps {
void begin(Ticks time);
void end();
std::uint64_t current();      // the number of the step that runs, 0 between two steps
void driveWallClock(bool on); // it goes with now() instead of the system
} // namespace steps

} // namespace rt
