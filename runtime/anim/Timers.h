#pragma once

#include "runtime/data/CallbackOwner.h"

#include <cstdint>
#include <functional>

namespace rt {

using TimerId = std::uint64_t; // 0: no timer

// Calls functions after a delay, even while the game is in the background. For a call that only matters while the player sees the
// game, use a Clock. A timer never fires after its owner has ended.
class Timers {
public:
    TimerId afterMilliseconds(double milliseconds, CallbackOwner* owner, std::function<void()> call);
    // Calls the function repeatedly. `times` is the number of calls; 0: until the timer is cancelled. After the computer has
    // slept, the timer fires once for each missed interval.
    TimerId everyMilliseconds(double milliseconds, CallbackOwner* owner, std::function<void()> call, int times = 0);
    void cancel(TimerId& id); // also sets `id` to 0; harmless if the timer has already fired
    void cancel(TimerId&& id) { cancel(id); }
    bool isRunning(TimerId id) const;
    // The following functions are for the frame loop.
    void fireDue();
    double millisecondsUntilNext() const; // at most 1000
    void clear();
};

Timers& timers();

} // namespace rt
