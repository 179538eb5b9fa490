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

// Runs the game in real time until it shows the main menu. The process then ends with the exit code 0.
[[noreturn]] void runUntilMenuAppears(const std::string& storage) {
    const drive::Driver player; // only searches for the button "btnPlay"; does not control the game
    rt::App::Options options;
    options.storageFolder = storage;
    if (!rt::app().start(options)) _exit(1);
    rt::stage().overlay().add(rt::make<PrePreloaderMobile>());
    rt::stage().on(rt::DisplayObject::FRAME, rt::permanentCallbackOwner(), [&player] {
        if (player.find("btnPlay") && !HollyfenLauncherMobile::isLoading()) _exit(0);
    });
    rt::app().run();
    _exit(1);
}

// Starts the game in a new process. Returns true if the game has shown its main menu.
bool startGame(const std::string& storage) {
    const pid_t game = fork();
    if (game == 0) runUntilMenuAppears(storage);
    int end = 1;
    waitpid(game, &end, 0);
    return end == 0;
}

// Measures how long the game takes to start. If `installed` is true, an earlier start has already unpacked the game's pictures
// into the folder `storage`.
void start(benchmark::State& state, bool installed) {
    const std::string storage = scratchPath("start");
    bool arrived = !installed || startGame(storage);
    for (auto _ : state) arrived = arrived && startGame(storage);
    std::filesystem::remove_all(storage);
    if (!arrived) state.SkipWithError("the main menu has not appeared");
    state.SetLabel(installed ? "required: at most 2.4 s, including 1.5 s for the logo" : "required: at most 4.5 s");
}
BENCHMARK_CAPTURE(start, first, false)->UseRealTime()->Unit(benchmark::kSecond)->Iterations(1);
BENCHMARK_CAPTURE(start, second, true)->UseRealTime()->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
