#include "app/PrePreloaderMobile.h"
#include "drive/Driver.h"
#include "play/PlayedLevel.h"
#include "runtime/display/Stage.h"
#include "runtime/gpu/Renderer.h"

#include <benchmark/benchmark.h>
#include <chrono>
#include <filesystem>

using namespace hollyfen;

namespace {

constexpr int width = 1080, height = 1920;
constexpr double startSeconds = 10;

// By its number, or the name of a fixture.
rt::Value recordOf(const std::string& level) {
    return std::isdigit(level[0]) ? levelRecord(std::stoi(level)) : fixtureLevel(level);
}

void openLevel(drive::Driver& driver, const std::string& level) {
    driver.game = [] { rt::stage().above().add(rt::make<PrePreloaderMobile>()); };
    driver.options.storage = std::filesystem::temp_directory_path() / "bench";
    driver.resize(width, height);
    driver.start();
    driver.run(startSeconds);
    openOnScreen(driver, recordOf(level));
    driver.run(startSeconds);
    rt::app().step(true); // nothing was drawn so far: this frame makes every program and text
    rt::renderer().read();
}

// One frame of a level, drawn: the time of the main thread for events, tweens, tree and batches. The graphics driver fills the
// pixels in threads of its own. A call is a batch of up to 16 textures; a software renderer is given it texture by texture.
void levelFrame(benchmark::State& state, const std::string& level) {
    drive::Driver driver;
    openLevel(driver, level);
    int mostCalls = 0;
    for (auto _ : state) {
        rt::app().step(true);
        mostCalls = std::max(mostCalls, rt::renderer().counts().drawCalls);
    }
    state.SetLabel(fmt::format("promised: under 3 ms and at most 40 draw calls; {} calls", mostCalls));
}
BENCHMARK_CAPTURE(levelFrame, 1, "1")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(levelFrame, 15, "15")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(levelFrame, everything, "everything")->Unit(benchmark::kMillisecond);

// The same to the last pixel, while the level is played.
void playedLevelToItsPixels(benchmark::State& state, const std::string& level) {
    drive::Driver driver;
    openLevel(driver, level);
    LevelPlayer player;
    std::chrono::duration<double, std::milli> longest{};
    for (auto _ : state) {
        if (player.isOpen()) player.makeGoodMove();
        const auto start = std::chrono::steady_clock::now();
        rt::app().step(true);
        rt::renderer().read();
        longest = std::max<decltype(longest)>(longest, std::chrono::steady_clock::now() - start);
    }
    state.counters["longestMs"] = longest.count();
    state.SetLabel("promised: under 16 ms, 60 frames a second");
}
BENCHMARK_CAPTURE(playedLevelToItsPixels, 15, "15")->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(600);
BENCHMARK_CAPTURE(playedLevelToItsPixels, everything, "everything")
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(600);
BENCHMARK_CAPTURE(playedLevelToItsPixels, boss, "boss")->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(600);

} // namespace
