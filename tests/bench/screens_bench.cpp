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

constexpr int changes = 50;

bool isReady() { return Main::instance && Display::isMenu() && !HollyfenLauncherMobile::isLoading(); }

// Switches between the map and levels, and every tenth time to the menu, where it also ends. Draws each screen after a few
// seconds.
void changeScreens(drive::Driver& driver) {
    for (int i = 0; i < changes; ++i) {
        const int screen = i % 10 == 9 ? Display::MENU_SCREEN : i % 2 ? Display::GAME_SCREEN : Display::MAP_SCREEN;
        ScreenParam param{.timeout = 5};
        if (screen == Display::GAME_SCREEN) {
            param.level = levelRecord(1 + i % 5);
            param.amulets = rt::Value::record();
        }
        Display::switchScreen(screen, param);
        driver.run(4);
        rt::renderer().draw(rt::stage());
        rt::renderer().read(); // waits for the drawing to finish, because freed textures are released only then
    }
}

// Runs the real game with the assets of this build.
void memoryOfFiftyScreens(benchmark::State& state) {
    const auto folder = scratchPath("bench");
    {
        drive::Driver driver;
        driver.options.storage = folder;
        driver.options.width = 1080;
        driver.options.height = 1920;
        driver.game = [] { rt::stage().above().add(rt::make<PrePreloaderMobile>()); };
        driver.start();
        if (!rt::bundle().exists("host/config_prod.json")) return state.SkipWithError("build the assets first");
        for (int second = 0; second < 60 && !isReady(); ++second) driver.run(1);
        changeScreens(driver); // load everything that stays in memory before measuring
        const double before = megabytesInUse();
        for (auto _ : state) changeScreens(driver);
        state.counters["MB"] = before;
        state.counters["MBmore"] = megabytesInUse() - before;
    }
    std::filesystem::remove_all(folder);
    state.SetLabel("promised: no more than before");
}
BENCHMARK(memoryOfFiftyScreens)->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
