#include "app/App.h"
#include "data/Random.h"
#include "play/PlayedLevel.h"

#include <benchmark/benchmark.h>
#include <filesystem>

using namespace hollyfen;

namespace {

constexpr int lastLevel = 15;
constexpr int seeds = 200;
constexpr int longestTurn = 20 * 60; // frames

// Every level by every seed, to its end.
void levelsBySimplePlayer(benchmark::State& state) {
    rt::App::Options options;
    options.mode = rt::Renderer::Mode::None;
    options.stepped = true;
    options.storage = std::filesystem::temp_directory_path() / "bench";
    rt::app().start(options);
    long frames = 0;
    int won = 0, games = 0;
    for (auto _ : state) {
        for (int number = 1; number <= lastLevel; ++number) {
            for (int seed = 1; seed <= seeds; ++seed, ++games) {
                rt::seedRandom(std::uint64_t(seed));
                PlayedLevel level(levelRecord(number));
                for (int locked = 0; !level.hasEnded(); ++frames) {
                    locked = level.isOpen() ? 0 : locked + 1;
                    if (level.isOpen()) level.makeGoodMove();
                    if (locked > longestTurn) return state.SkipWithError(fmt::format("level {} seed {} hangs", number, seed).c_str());
                    rt::app().step();
                }
                won += level.main->endCode() == BubbleMain::END_GAME_WIN;
            }
        }
    }
    rt::shutDown();
    state.counters["timesRealTime"] = benchmark::Counter(double(frames) / 60, benchmark::Counter::kIsRate);
    state.counters["won"] = double(won) / games;
    state.SetLabel("promised: 200 times faster than real time");
}
BENCHMARK(levelsBySimplePlayer)->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
