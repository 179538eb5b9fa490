#pragma once

#include <cstdint>

namespace rt {

// Game time is an integer, so that a 500 ms timer and a 0.5 s tween that start together end in the same game step.
using Ticks = std::int64_t;
constexpr Ticks ticksPerSecond = 60'000;
constexpr Ticks ticksPerMillisecond = 60;
constexpr Ticks ticksPerGameStep = 1'000; // there are 60 game steps per second
constexpr Ticks ticks(double seconds) { return Ticks(seconds * double(ticksPerSecond) + (seconds < 0 ? -0.5 : 0.5)); }
constexpr double seconds(Ticks t) { return double(t) / double(ticksPerSecond); }

Ticks gameTime(); // since the program was started; also advances while the game is in the background
double gameMilliseconds();
double wallClock(); // seconds since 1970, UTC; see also makeWallClockFollowGameTime()
void setWallClock(double seconds);
int timeZoneMinutes(); // local time minus UTC, in minutes

// The frame loop calls beginStep() and endStep() around each game step. gameTime() does not change during a step.
namespace steps {
void beginStep(Ticks time);
void endStep();
std::uint64_t currentStepNumber();         // the number of the current step; 0 if no step is running
void makeWallClockFollowGameTime(bool on); // for tests; if `on` is false, wallClock() follows the system clock
} // namespace steps

} // namespace rt
