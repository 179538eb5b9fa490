#include "BenchmarkGame.h"
#include "Memory.h"
#include "social/FriendsManager.h"

#include <benchmark/benchmark.h>

using namespace hollyfen;

namespace {

constexpr int friendCount = 200;
constexpr int framesOfSwipe = 30;

// Swipes with one finger until the map has reached its end. Returns the duration of each frame.
FrameTimes swipeAcrossMap(bool upwards) {
    FrameTimes frames;
    const rt::Point from{540, upwards ? 400.0 : 1500.0}, way{0, upwards ? 1100.0 : -1100.0};
    for (double before = 0; std::exchange(before, Map::getInstance().y()) != Map::getInstance().y();) {
        rt::stage().touch(1, rt::TouchPhase::Began, from);
        for (int frame = 1; frame <= framesOfSwipe; ++frame) {
            const rt::Point finger = from + way * (double(frame) / framesOfSwipe);
            frames.push_back(measureFrame([finger] { rt::stage().touch(1, rt::TouchPhase::Moved, finger); }));
        }
        rt::stage().touch(1, rt::TouchPhase::Ended, from + way);
    }
    return frames;
}

void swipeOverTheWholeMap(benchmark::State& state) {
    BenchmarkGame game;
    const int lastLevel = world::highestLevel();
    if (!game.openMap({.level = lastLevel, .friends = friendCount})) return state.SkipWithError("the map has not opened");

    int placed = 0;
    for (const SocApiUserPtr& user : FriendsManager::instance().appFriends())
        user->level = 1 + placed++ * lastLevel / friendCount;
    Map::getInstance().initAvatars();
    swipeAcrossMap(false); // load the friends' photos now, so that the measurement does not count their memory
    game.driver.run(5);
    const double before = megabytesInUse();

    FrameTimes frames;
    for (auto _ : state) frames = swipeAcrossMap(true);
    swipeAcrossMap(false);
    game.driver.run(5);
    state.counters["friends"] = placed;
    double all = 0;
    for (const FrameTime& frame : frames) all += frame.totalMs;
    state.counters["fps"] = 1000 * double(frames.size()) / all;
    state.counters["longestMs"] = longestTime(frames, &FrameTime::totalMs);
    state.counters["addedMB"] = megabytesInUse() - before;
    state.SetLabel("required: 60 frames per second, no frame takes more than 50 ms, no additional memory");
}
BENCHMARK(swipeOverTheWholeMap)->UseRealTime()->Unit(benchmark::kSecond)->Iterations(1);

// Measures how much processor time the game uses while the player does nothing on the map. This includes software rendering.
void mapAtRest(benchmark::State& state) {
    constexpr int seconds = 20;
    BenchmarkGame game;
    const rt::App::Options window;
    if (!game.openMap({.level = world::highestLevel() / 2, .friends = 30}, window.width, window.height))
        return state.SkipWithError("the map has not opened");
    measureFrame([] {});
    const double before = processorMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
    for (auto _ : state)
        for (int frame = 0; frame < seconds * 60; ++frame) measureFrame([] {});
    state.counters["percentOfACore"] = (processorMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - before) / (seconds * 10);
    state.SetLabel("required: at most 25 % of a processor core");
}
BENCHMARK(mapAtRest)->UseRealTime()->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
