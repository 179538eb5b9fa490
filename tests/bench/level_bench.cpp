#include "map/Map.h"
#include "play/PlayedLevel.h"
#include "runtime/app/App.h"
#include "runtime/data/Random.h"

#include <benchmark/benchmark.h>
#include <filesystem>

using namespace hollyfen;

namespace {

constexpr int lastLevel = 15;
constexpr int seeds = 200;

struct Played {
    long frames = 0;
    bool ended = true, won = false;
    int movesLeft = 0; // when the last target was met: the harvest spends them
    int stars = 0;
};

Played play(int number, int seed) {
    rt::seedRandom(std::uint64_t(seed));
    PlayedLevel level(levelRecord(number));
    Played game;
    bool met = false;
    for (int locked = 0; !level.hasEnded() && locked <= level.longestTurn() * 60; ++game.frames) {
        locked = level.isOpen() ? 0 : locked + 1;
        if (level.isOpen()) level.makeGoodMove();
        rt::app().step();
        if (met || !levelTargets().checkTargets()) continue;
        met = true;
        game.movesLeft = level.main->gdata->movesLeft();
    }
    game.ended = level.hasEnded();
    game.won = level.main->endCode() == BubbleMain::END_GAME_WIN;
    game.stars = Map::getStar(level.main->gdata->score, level.main->gdata->scoreTargets);
    return game;
}

// One level by every seed, to its end: how fast, how often won, and what a winner gets: moves left, two stars, three stars.
void levelBySimplePlayer(benchmark::State& state) {
    rt::App::Options options;
    options.mode = rt::Renderer::Mode::None;
    options.stepped = true;
    options.storage = std::filesystem::temp_directory_path() / "bench";
    rt::app().start(options);
    long frames = 0;
    int won = 0, movesLeft = 0, twoStars = 0, threeStars = 0;
    for (auto _ : state) {
        for (int seed = 1; seed <= seeds; ++seed) {
            const Played game = play(int(state.range(0)), seed);
            if (!game.ended) return state.SkipWithError(fmt::format("seed {} hangs", seed).c_str());
            frames += game.frames;
            if (!game.won) continue;
            ++won;
            movesLeft += game.movesLeft;
            twoStars += game.stars >= 2;
            threeStars += game.stars == 3;
        }
    }
    rt::shutDown();
    state.counters["timesRealTime"] = benchmark::Counter(double(frames) / 60, benchmark::Counter::kIsRate);
    state.counters["won%"] = 100.0 * won / seeds;
    const double winners = std::max(won, 1);
    state.counters["movesLeft"] = movesLeft / winners;
    state.counters["twoStars%"] = 100 * twoStars / winners;
    state.counters["threeStars%"] = 100 * threeStars / winners;
    state.SetLabel("promised: 200 times faster than real time");
}
BENCHMARK(levelBySimplePlayer)->DenseRange(1, lastLevel)->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
