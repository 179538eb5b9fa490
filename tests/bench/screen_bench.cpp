#include "FrameTime.h"
#include "app/PrePreloaderMobile.h"
#include "drive/Driver.h"
#include "play/PlayedLevel.h"
#include "runtime/display/Stage.h"
#include "runtime/gpu/Renderer.h"

#include <benchmark/benchmark.h>
#include <filesystem>
#include <sched.h>

using namespace hollyfen;

namespace {

constexpr int width = 1080, height = 1920;
constexpr double startSeconds = 10;

// `level` is a level's number or the name of a fixture.
rt::Value recordOf(const std::string& level) {
    return std::isdigit(level[0]) ? levelRecord(std::stoi(level)) : fixtureLevel(level);
}

// Restricts the process to a few processors, to simulate a small computer.
struct FewProcessors {
    explicit FewProcessors(int count) {
        sched_getaffinity(0, sizeof all, &all);
        cpu_set_t few;
        CPU_ZERO(&few);
        for (int i = 0; i < CPU_SETSIZE && CPU_COUNT(&few) < count; ++i)
            if (CPU_ISSET(i, &all)) CPU_SET(i, &few);
        sched_setaffinity(0, sizeof few, &few);
    }
    ~FewProcessors() { sched_setaffinity(0, sizeof all, &all); }
    cpu_set_t all;
};

void openLevel(drive::Driver& driver, const std::string& level) {
    driver.game = [] { rt::stage().above().add(rt::make<PrePreloaderMobile>()); };
    driver.options.storage = std::filesystem::temp_directory_path() / "bench";
    driver.resize(width, height);
    driver.start();
    driver.run(startSeconds);
    openOnScreen(driver, recordOf(level));
    driver.run(startSeconds);
    rt::app().step(true); // the first drawn frame compiles all shaders and creates all texts
    rt::renderer().read();
}

// Measures the main thread's time for one drawn frame of a level: events, tweens, display tree and batches. The graphics
// driver fills the pixels in its own threads. A draw call is a batch of up to 16 textures; software rendering draws each of
// its textures separately.
void levelFrame(benchmark::State& state, const std::string& level) {
    drive::Driver driver;
    openLevel(driver, level);
    int mostCalls = 0;
    for (auto _ : state) {
        rt::app().step(true);
        state.PauseTiming();
        glFinish(); // otherwise frames queue up in the driver, which then takes more and more of this thread's time
        state.ResumeTiming();
        mostCalls = std::max(mostCalls, rt::renderer().counts().drawCalls);
    }
    state.SetLabel(fmt::format("promised: under 3 ms and at most 40 draw calls; {} calls", mostCalls));
}
BENCHMARK_CAPTURE(levelFrame, 1, "1")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(levelFrame, 15, "15")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(levelFrame, everything, "everything")->Unit(benchmark::kMillisecond);

// Measures each frame until its last pixel is drawn, while the level is played.
void playedLevelToItsPixels(benchmark::State& state, const std::string& level) {
    const FewProcessors four(4);
    drive::Driver driver;
    openLevel(driver, level);
    const LevelPlayer player;
    FrameTimes frames;
    for (auto _ : state) {
        if (player.isOpen()) player.makeGoodMove();
        frames.push_back(timeFrameAfter([] {}));
    }
    const auto late = std::ranges::count_if(frames, [](const FrameTime& frame) { return frame.whole > 16.7; });
    state.counters["longestMs"] = longest(frames, &FrameTime::whole);
    state.counters["percentLate"] = 100 * double(late) / double(frames.size());
    state.SetLabel("promised: on 4 cores 99 of 100 frames under 16.7 ms");
}
BENCHMARK_CAPTURE(playedLevelToItsPixels, 15, "15")->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(600);
BENCHMARK_CAPTURE(playedLevelToItsPixels, everything, "everything")
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(600);
BENCHMARK_CAPTURE(playedLevelToItsPixels, boss, "boss")->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(600);

// Checks that everything for the first moves has been created behind the loading screen.
void firstMovesOfALevel(benchmark::State& state) {
    constexpr int moves = 5;
    drive::Driver driver;
    openLevel(driver, "15");
    const LevelPlayer player;
    FrameTimes frames;
    for (auto _ : state) {
        for (int made = 0; made < moves || !player.isOpen();) {
            if (player.isOpen()) {
                const LevelPlayer::Move move = player.moves().front();
                frames.push_back(timeFrameAfter([&] { player.make(move); }));
                ++made;
            }
            frames.push_back(timeFrameAfter([] {}));
        }
    }
    state.counters["longestMs"] = longest(frames, &FrameTime::own);
    state.SetLabel("promised: no frame above 5 ms of the game's own thread");
}
BENCHMARK(firstMovesOfALevel)->UseRealTime()->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
