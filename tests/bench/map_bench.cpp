#include "Memory.h"
#include "app/Display.h"
#include "app/Main.h"
#include "app/PrePreloaderMobile.h"
#include "assets/Deployment.h"
#include "drive/Driver.h"
#include "map/Map.h"
#include "play/Progress.h"
#include "runtime/display/Stage.h"
#include "social/FriendsManager.h"
#include "world/Modules.h"
#include "world/People.h"

#include <GLES3/gl3.h>
#include <benchmark/benchmark.h>
#include <chrono>
#include <filesystem>
#include <numeric>

using namespace hollyfen;

namespace {

constexpr int lastLevel = 120, friends = 200;
constexpr int framesOfSwipe = 30;

// From end to end with one finger, every frame drawn to its last pixel. Gives the milliseconds of each.
std::vector<double> swipeAcross(bool upwards) {
    std::vector<double> frames;
    const rt::Point from{540, upwards ? 400.0 : 1500.0}, way{0, upwards ? 1100.0 : -1100.0};
    for (double before = 0; std::exchange(before, Map::getInstance().y()) != Map::getInstance().y();) {
        rt::stage().touch(1, rt::TouchPhase::Began, from);
        for (int frame = 1; frame <= framesOfSwipe; ++frame) {
            const auto start = std::chrono::steady_clock::now();
            rt::stage().touch(1, rt::TouchPhase::Moved, from + way * (double(frame) / framesOfSwipe));
            rt::app().step(true);
            glFinish();
            frames.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
        }
        rt::stage().touch(1, rt::TouchPhase::Ended, from + way);
    }
    return frames;
}

void swipeOverTheWholeMap(benchmark::State& state) {
    world::World world;
    drive::Driver driver;
    const world::Player player{.level = lastLevel, .friends = friends};
    world::connect(world, driver.devices);
    world::join(world, player);
    world::openFacebookSession(world);
    driver.preparations = {[&] { Deployment::use(world.servers()); }, [&] { storeLessonsSeen(player.id, player.level); },
                           [&] { storeLastNetwork(player.network); }};
    driver.options.storage = std::filesystem::temp_directory_path() / ("bench-" + std::to_string(getpid()));
    driver.game = [] { rt::stage().above().add(rt::make<PrePreloaderMobile>()); };
    driver.resize(1080, 1920);
    driver.start();
    driver.run(20);
    Display::switchScreen(Display::MAP_SCREEN);
    driver.run(5);
    if (!Map::getInstance().onStage() || Main::player.level() != lastLevel) {
        driver.quit();
        return state.SkipWithError("the player has not come to his map");
    }

    int placed = 0;
    for (const SocApiUserPtr& user : FriendsManager::instance().appFriends()) user->level = 1 + placed++ * lastLevel / friends;
    Map::getInstance().initAvatars();
    swipeAcross(false); // the friends' photos are kept for good
    driver.run(5);
    const double before = megabytesInUse();

    std::vector<double> frames;
    for (auto _ : state) frames = swipeAcross(true);
    swipeAcross(false);
    driver.run(5);
    state.counters["friends"] = placed;
    state.counters["fps"] = 1000 * double(frames.size()) / std::accumulate(frames.begin(), frames.end(), 0.0);
    state.counters["longestMs"] = std::ranges::max(frames);
    state.counters["MBmore"] = megabytesInUse() - before;
    state.SetLabel("promised: 60 frames a second, none above 50 ms, no more memory than before");
    driver.quit();
    std::filesystem::remove_all(driver.options.storage);
}
BENCHMARK(swipeOverTheWholeMap)->UseRealTime()->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
