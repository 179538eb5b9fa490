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

// How long a frame took, in milliseconds. If the machine is busy with other programs, `totalMs` gets longer, but
// `processorMs` hardly changes.
struct FrameTime {
    double totalMs;     // real time until the last pixel is drawn
    double processorMs; // processor time of the game's own thread
};
using FrameTimes = std::vector<FrameTime>;

// Runs `deed`, which is an action of the player, and the next frame. Returns how long both take together.
template <class Deed>
FrameTime measureFrame(const Deed& deed) {
    const auto start = std::chrono::steady_clock::now();
    const double own = processorMilliseconds(CLOCK_THREAD_CPUTIME_ID);
    deed();
    rt::app().step();
    rt::renderer().drawIfChanged(rt::stage());
    glFinish();
    return {std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count(),
            processorMilliseconds(CLOCK_THREAD_CPUTIME_ID) - own};
}

inline double longestTime(const FrameTimes& frames, double FrameTime::*time) { return std::ranges::max(frames, {}, time).*time; }

} // namespace hollyfen
