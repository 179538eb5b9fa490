#include "play/PlayedLevel.h"
#include "runtime/app/App.h"
#include "runtime/data/Random.h"

#include <benchmark/benchmark.h>
#include <filesystem>

using namespace hollyfen;

namespace {

// Measures how fast the game runs without drawing, while a simulated player plays each level once. `./bench levels` measures how
// difficult the levels are.
void levelsWithoutDrawing(benchmark::State& state) {
    rt::App::Options options;
    options.renderMode = rt::Renderer::RenderMode::None;
    options.wallClockFollowsGameTime = true;
    options.storageFolder = std::filesystem::temp_directory_path() / "bench";
    rt::app().start(options);
    long frames = 0;
    for (auto _ : state) {
        for (const int number : levelNumbers()) {
            rt::seedRandom(1);
            const PlayedLevel level(levelRecord(number));
            for (int locked = 0; !level.hasEnded() && locked <= level.maxTurnSeconds() * 60; ++frames) {
                locked = level.isOpen() && level.makeGoodMove() ? 0 : locked + 1;
                rt::app().step();
            }
        }
    }
    rt::shutDown();
    state.counters["timesRealTime"] = benchmark::Counter(double(frames) / 60, benchmark::Counter::kIsRate);
    state.SetLabel("required: 200 times as fast as real time");
}
BENCHMARK(levelsWithoutDrawing)->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
