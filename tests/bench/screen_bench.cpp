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

// `level` is the number of a level, or the name of a file in tests/fixtures/levels.
rt::Value levelRecordByName(const std::string& level) {
    return std::isdigit(level[0]) ? levelRecord(std::stoi(level)) : fixtureLevel(level);
}

// Restricts this process to `count` processor cores, to simulate a slower computer.
struct ProcessorLimit {
    explicit ProcessorLimit(int count) {
        sched_getaffinity(0, sizeof allProcessors, &allProcessors);
        cpu_set_t few;
        CPU_ZERO(&few);
        for (int i = 0; i < CPU_SETSIZE && CPU_COUNT(&few) < count; ++i)
            if (CPU_ISSET(i, &allProcessors)) CPU_SET(i, &few);
        sched_setaffinity(0, sizeof few, &few);
    }
    ~ProcessorLimit() { sched_setaffinity(0, sizeof allProcessors, &allProcessors); }
    cpu_set_t allProcessors;
};

void openLevel(drive::Driver& driver, const std::string& level) {
    driver.addGame = [] { rt::stage().overlay().add(rt::make<PrePreloaderMobile>()); };
    driver.options.storageFolder = std::filesystem::temp_directory_path() / "bench";
    driver.resize(width, height);
    driver.start();
    driver.run(startSeconds);
    openLevelOnScreen(driver, levelRecordByName(level));
    driver.run(startSeconds);
    rt::app().stepAndDraw(); // the first drawn frame compiles all shaders and creates all texts
    rt::renderer().readPixels();
}

// Measures the main thread's work for one frame of a level that nobody plays. The graphics driver draws the pixels in its own
// threads.
void idleLevelFrame(benchmark::State& state, const std::string& level) {
    drive::Driver driver;
    openLevel(driver, level);
    int mostCalls = 0;
    for (auto _ : state) {
        rt::app().stepAndDraw();
        state.PauseTiming();
        glFinish(); // wait until the frame is drawn; otherwise, unfinished frames would slow down this thread
        state.ResumeTiming();
        // `drawCalls` is the number of draw calls that a graphics card needs for this frame, even if the benchmark uses software
        // rendering.
        mostCalls = std::max(mostCalls, rt::renderer().frameStatistics().drawCalls);
    }
    state.SetLabel(fmt::format("required: less than 3 ms and at most 40 draw calls; measured: {} draw calls", mostCalls));
}
BENCHMARK_CAPTURE(idleLevelFrame, 1, "1")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(idleLevelFrame, 15, "15")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(idleLevelFrame, everything, "everything")->Unit(benchmark::kMillisecond);

// Measures each frame until its last pixel is drawn, while a simulated player plays the level.
void playedLevelFrame(benchmark::State& state, const std::string& level) {
    const ProcessorLimit four(4);
    drive::Driver driver;
    openLevel(driver, level);
    const LevelPlayer player;
    FrameTimes frames;
    for (auto _ : state) {
        if (player.isOpen()) player.makeGoodMove();
        frames.push_back(measureFrame([] {}));
    }
    const auto late = std::ranges::count_if(frames, [](const FrameTime& frame) { return frame.totalMs > 16.7; });
    state.counters["longestMs"] = longestTime(frames, &FrameTime::totalMs);
    state.counters["percentLate"] = 100 * double(late) / double(frames.size());
    state.SetLabel("required: with 4 processor cores, 99 % of all frames take less than 16.7 ms");
}
BENCHMARK_CAPTURE(playedLevelFrame, 15, "15")->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(600);
BENCHMARK_CAPTURE(playedLevelFrame, everything, "everything")->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(600);
BENCHMARK_CAPTURE(playedLevelFrame, boss, "boss")->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(600);

// Measures the frames of the first moves in a level. The game must prepare everything for these moves during the loading screen.
void firstMovesOfALevel(benchmark::State& state) {
    constexpr int moves = 5;
    drive::Driver driver;
    openLevel(driver, "15");
    const LevelPlayer player;
    FrameTimes frames;
    for (auto _ : state) {
        for (int made = 0; made < moves || !player.isOpen();) {
            if (player.isOpen()) {
                const LevelPlayer::Move move = player.possibleMoves().front();
                frames.push_back(measureFrame([&] { player.makeMove(move); }));
                ++made;
            }
            frames.push_back(measureFrame([] {}));
        }
    }
    state.counters["longestMs"] = longestTime(frames, &FrameTime::processorMs);
    state.SetLabel("required: the game's thread needs at most 5 ms for each frame");
}
BENCHMARK(firstMovesOfALevel)->UseRealTime()->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
