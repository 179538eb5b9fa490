#pragma once

#include "runtime/data/Owner.h"

#include <cstdint>
#include <functional>

namespace rt {

using TimerId = std::uint64_t; // 0 is no timer

// Millisecond timers. They go on in the background, never fire inside the call that sets them, and equal times come in the order
// of setting. The call is dropped when its owner has ended. After a night's sleep a repeating one makes up for each call that it
// has missed: what only matters while the game is seen belongs on a clock.
class Timers {
public:
    TimerId after(double milliseconds, Owner* owner, std::function<void()> call);
    TimerId every(double milliseconds, Owner* owner, std::function<void()> call, int times = 0); // 0 = for ever
    void cancel(TimerId& id); // and sets it to 0; harmless for a timer that has fired
    void cancel(TimerId&& id) { cancel(id); }
    bool running(TimerId id) const;
    // For the frame loop.
    void fireDue();
    double untilNext() const; // milliseconds, at most a second
    void clear();
};

Timers& timers();

} // namespace rt
