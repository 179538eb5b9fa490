#pragma once

#include "runtime/data/Owner.h"

#include <cstdint>
#include <functional>

namespace rt {

using TimerId = std::uint64_t; // 0 is no timer

// Millisecond timers. They keep running in the background. A timer never fires inside the call that sets it, and not at all after
// its owner has ended. Timers that are due at the same time fire in the order in which they were set. After the computer has
// slept, a repeating timer fires once for every interval that it missed. If a call only matters while the player sees the game,
// use a clock instead.
class Timers {
public:
    TimerId after(double milliseconds, Owner* owner, std::function<void()> call);
    TimerId every(double milliseconds, Owner* owner, std::function<void()> call, int times = 0); // 0 = for ever
    void cancel(TimerId& id); // also sets `id` to 0; harmless if the timer has already fired
    void cancel(TimerId&& id) { cancel(id); }
    bool running(TimerId id) const;
    // For the frame loop.
    void fireDue();
    double untilNext() const; // milliseconds until the next timer is due, at most 1000
    void clear();
};

Timers& timers();

} // namespace rt
