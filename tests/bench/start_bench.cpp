#include "Project.h"
#include "app/PrePreloaderMobile.h"
#include "drive/Driver.h"
#include "runtime/display/Stage.h"

#include <benchmark/benchmark.h>
#include <filesystem>
#include <sys/wait.h>

using namespace hollyfen;

namespace {

[[noreturn]] void playUntilTheMenuTakesPresses(const std::string& storage) {
    const drive::Driver player; // only looks: the game runs in its own loop
    rt::App::Options options;
    options.storage = storage;
    if (!rt::app().start(options)) _exit(1);
    rt::stage().above().add(rt::make<PrePreloaderMobile>());
    rt::stage().on(rt::DisplayObject::FRAME, rt::forever(), [&player] {
        if (const auto* const play = player.find("btnPlay"); play && !player.pathTo(*play).empty()) _exit(0);
    });
    rt::app().run();
    _exit(1);
}

// In a process of its own, as each start is.
bool startGame(const std::string& storage) {
    const pid_t game = fork();
    if (game == 0) playUntilTheMenuTakesPresses(storage);
    int end = 1;
    waitpid(game, &end, 0);
    return end == 0;
}

void start(benchmark::State& state, bool installed) {
    const std::string storage = scratchPath("start");
    bool arrived = !installed || startGame(storage);
    for (auto _ : state) arrived = arrived && startGame(storage);
    std::filesystem::remove_all(storage);
    if (!arrived) state.SkipWithError("the menu has not come");
    state.SetLabel(installed ? "promised: 2.4 s; the logo takes 1.5, the loading bar 1.7 and its fading 0.5"
                             : "promised: 4.5 s; 1.9 more for a frame with each file that is unpacked");
}
BENCHMARK_CAPTURE(start, first, false)->UseRealTime()->Unit(benchmark::kSecond)->Iterations(1);
BENCHMARK_CAPTURE(start, second, true)->UseRealTime()->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
