#include "Display.h"
#include "PrePreloaderMobile.h"
#include "display/Stage.h"
#include "drive/Driver.h"
#include "gpu/Renderer.h"
#include "play/PlayedLevel.h"

#include <benchmark/benchmark.h>
#include <filesystem>

using namespace hollyfen;

namespace {

constexpr int width = 1080, height = 1920;
constexpr double startSeconds = 10;

// One frame of a level, drawn: the time of the main thread for events, tweens, tree and batches. The graphics driver fills the
// pixels in threads of its own.
void levelFrame(benchmark::State& state) {
    drive::Driver driver;
    driver.game = [] { rt::stage().above().add(rt::make<PrePreloaderMobile>()); };
    driver.options.storage = std::filesystem::temp_directory_path() / "bench";
    driver.resize(width, height);
    driver.start();
    driver.run(startSeconds);
    Display::switchScreen(Display::GAME_SCREEN, {.level = levelRecord(int(state.range(0))), .amulets = rt::Value::record()});
    driver.run(startSeconds);
    int mostCalls = 0;
    for (auto _ : state) {
        rt::app().step(true);
        mostCalls = std::max(mostCalls, rt::renderer().counts().drawCalls);
    }
    state.SetLabel(fmt::format("promised: under 3 ms and at most 40 draw calls; {} calls", mostCalls));
}
BENCHMARK(levelFrame)->Arg(1)->Arg(15)->ArgName("level")->Unit(benchmark::kMillisecond);

} // namespace
