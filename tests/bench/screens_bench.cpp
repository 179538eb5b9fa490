#include "Memory.h"
#include "Project.h"
#include "app/Display.h"
#include "app/HollyfenLauncherMobile.h"
#include "app/Main.h"
#include "app/PrePreloaderMobile.h"
#include "drive/Driver.h"
#include "play/PlayedLevel.h"
#include "runtime/display/Stage.h"
#include "runtime/store/Files.h"

#include <benchmark/benchmark.h>
#include <filesystem>
#include <unistd.h>

using namespace hollyfen;

namespace {

constexpr int screenChangeCount = 50;

bool isReady() { return Main::instance && Display::isMenu() && !HollyfenLauncherMobile::isLoading(); }

// Opens the map and a level alternately, and the main menu as every tenth screen. Draws each screen a few seconds later.
void changeScreens(drive::Driver& driver) {
    for (int i = 0; i < screenChangeCount; ++i) {
        const int screen = i % 10 == 9 ? Display::MENU_SCREEN : i % 2 ? Display::GAME_SCREEN : Display::MAP_SCREEN;
        NextScreenData param{.delayFrames = 5};
        if (screen == Display::GAME_SCREEN) {
            param.level = levelRecord(1 + i % 5);
            param.amulets = rt::Value::record();
        }
        Display::switchScreen(screen, param);
        driver.run(4);
        rt::renderer().draw(rt::stage());
        // Wait until the frame is drawn, because the graphics driver releases freed textures only then.
        rt::renderer().readPixels();
    }
}

// Measures whether the game uses more and more memory when the player switches between screens.
void memoryAfterFiftyScreens(benchmark::State& state) {
    const auto folder = scratchPath("bench");
    {
        drive::Driver driver;
        driver.options.storageFolder = folder;
        driver.options.width = 1080;
        driver.options.height = 1920;
        driver.addGame = [] { rt::stage().overlay().add(rt::make<PrePreloaderMobile>()); };
        driver.start();
        if (!rt::programFiles().exists("host/config_prod.json")) return state.SkipWithError("build the target \"assets\" first");
        for (int second = 0; second < 60 && !isReady(); ++second) driver.run(1);
        changeScreens(driver); // load everything that stays in memory, so that the measurement does not count it
        const double before = megabytesInUse();
        for (auto _ : state) changeScreens(driver);
        state.counters["usedMB"] = before;
        state.counters["addedMB"] = megabytesInUse() - before;
    }
    std::filesystem::remove_all(folder);
    state.SetLabel("required: no additional memory");
}
BENCHMARK(memoryAfterFiftyScreens)->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
