#include "app/Display.h"
#include "app/PrePreloaderMobile.h"
#include "drive/Driver.h"
#include "play/PlayedLevel.h"
#include "runtime/display/Stage.h"
#include "runtime/gpu/Renderer.h"

#include <benchmark/benchmark.h>
#include <filesystem>

using namespace hollyfen;

namespace {

constexpr int width = 1080, height = 1920;
constexpr double startSeconds = 10;
constexpr int lastLevel = 15;

void openLevel(drive::Driver& driver, int number) {
    driver.game = [] { rt::stage().above().add(rt::make<PrePreloaderMobile>()); };
    driver.options.storage = std::filesystem::temp_directory_path() / "bench";
    driver.resize(width, height);
    driver.start();
    driver.run(startSeconds);
    Display::switchScreen(Display::GAME_SCREEN, {.level = levelRecord(number), .amulets = rt::Value::record()});
    driver.run(startSeconds);
}

// One frame of a level, drawn: the time of the main thread for events, tweens, tree and batches. The graphics driver fills the
// pixels in threads of its own.
void levelFrame(benchmark::State& state) {
    drive::Driver driver;
    openLevel(driver, int(state.range(0)));
    int mostCalls = 0;
    for (auto _ : state) {
        rt::app().step(true);
        mostCalls = std::max(mostCalls, rt::renderer().counts().drawCalls);
    }
    state.SetLabel(fmt::format("promised: under 3 ms and at most 40 draw calls; {} calls", mostCalls));
}
BENCHMARK(levelFrame)->Arg(1)->Arg(15)->ArgName("level")->Unit(benchmark::kMillisecond);

// The same to the last pixel, while the level is played.
void playedLevelToItsPixels(benchmark::State& state) {
    drive::Driver driver;
    openLevel(driver, lastLevel);
    LevelPlayer player;
    for (auto _ : state) {
        if (player.isOpen() && !player.hasEnded()) player.makeGoodMove();
        rt::app().step(true);
        rt::renderer().read();
    }
    state.SetLabel("promised: under 16 ms, 60 frames a second");
}
BENCHMARK(playedLevelToItsPixels)->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(600);

} // namespace
