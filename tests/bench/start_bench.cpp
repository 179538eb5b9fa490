#include "Project.h"
#include "app/HollyfenLauncherMobile.h"
#include "app/PrePreloaderMobile.h"
#include "drive/Driver.h"
#include "runtime/display/Stage.h"

#include <benchmark/benchmark.h>
#include <filesystem>
#include <sys/wait.h>

using namespace hollyfen;

namespace {

[[noreturn]] void playUntilTheMenuIsThere(const std::string& storage) {
    const drive::Driver player; // only finds objects: the game runs in its own loop
    rt::App::Options options;
    options.storage = storage;
    if (!rt::app().start(options)) _exit(1);
    rt::stage().above().add(rt::make<PrePreloaderMobile>());
    rt::stage().on(rt::DisplayObject::FRAME, rt::forever(), [&player] {
        if (player.find("btnPlay") && !HollyfenLauncherMobile::isLoading()) _exit(0);
    });
    rt::app().run();
    _exit(1);
}

// Starts the game in its own process, as a player does.
bool startGame(const std::string& storage) {
    const pid_t game = fork();
    if (game == 0) playUntilTheMenuIsThere(storage);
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
    state.SetLabel(installed ? "promised: 2.4 s, of which the logo takes 1.5" : "promised: 4.5 s");
}
BENCHMARK_CAPTURE(start, first, false)->UseRealTime()->Unit(benchmark::kSecond)->Iterations(1);
BENCHMARK_CAPTURE(start, second, true)->UseRealTime()->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
