#pragma once

#include "runtime/data/Owner.h"

#include <cstdint>
#include <functional>

namespace rt {

using TimerId = std::uint64_t; // 0: no timer

// Calls functions after a number of milliseconds, even while the game is in the background. A timer never fires inside the call
// that sets it, and never after its owner has ended. Timers that are due at the same time fire in the order in which they were
// set. After the computer has slept, a repeating timer fires once for every interval that it missed. If a call only matters while
// the player sees the game, use a Clock instead.
class Timers {
public:
    TimerId after(double milliseconds, Owner* owner, std::function<void()> call);
    // Calls the function repeatedly. `times` is the number of calls; 0: until the timer is cancelled.
    TimerId every(double milliseconds, Owner* owner, std::function<void()> call, int times = 0);
    void cancel(TimerId& id); // also sets `id` to 0; harmless if the timer has already fired
    void cancel(TimerId&& id) { cancel(id); }
    bool running(TimerId id) const;
    // The following functions are for the frame loop.
    void fireDue();
    double untilNext() const; // milliseconds until the next timer is due, at most 1000
    void clear();
};

Timers& timers();

} // namespace rt
