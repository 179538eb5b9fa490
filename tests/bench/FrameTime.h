#pragma once

#include "runtime/app/App.h"
#include "runtime/display/Stage.h"
#include "runtime/gpu/Renderer.h"

#include <GLES3/gl3.h>
#include <algorithm>
#include <chrono>
#include <ctime>
#include <vector>

namespace hollyfen {

inline double processorMilliseconds(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// Milliseconds. A busy machine hardly disturbs the second.
struct FrameTime {
    double whole; // to the last pixel
    double own;   // of the processor, for the game's own thread
};
using FrameTimes = std::vector<FrameTime>;

// Of what the player does and of the frame after it. It is drawn as the game's loop does it: only what has changed.
template <class Deed>
FrameTime timeFrameAfter(const Deed& deed) {
    const auto start = std::chrono::steady_clock::now();
    const double own = processorMilliseconds(CLOCK_THREAD_CPUTIME_ID);
    deed();
    rt::app().step();
    rt::renderer().drawIfChanged(rt::stage());
    glFinish();
    return {std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count(),
            processorMilliseconds(CLOCK_THREAD_CPUTIME_ID) - own};
}

inline double longest(const FrameTimes& frames, double FrameTime::*time) { return std::ranges::max(frames, {}, time).*time; }

} // namespace hollyfen
