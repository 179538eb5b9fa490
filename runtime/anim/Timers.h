#pragma once

#include "runtime/data/Owner.h"

#include <cstdint>
#include <functional>

namespace rt {

using TimerId = std::uint64_t; // 0: no timer

// Calls functions after a delay, even while the game is in the background. A timer never fires after its owner has ended.
class Timers {
public:
    TimerId after(double milliseconds, Owner* owner, std::function<void()> call);
    // `times`: number of calls; 0: endless. Calls that were missed while the computer slept follow when it wakes up.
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
