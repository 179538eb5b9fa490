#include "FrameTime.h"
#include "Project.h"
#include "app/Display.h"
#include "app/HollyfenLauncherMobile.h"
#include "app/Main.h"
#include "app/PrePreloaderMobile.h"
#include "assets/ServerConfig.h"
#include "drive/Driver.h"
#include "runtime/data/Mailbox.h"
#include "runtime/store/Files.h"
#include "server/MobileNetworkingManager.h"
#include "social/FriendsManager.h"
#include "world/Modules.h"
#include "world/People.h"

#include <benchmark/benchmark.h>
#include <filesystem>
#include <unistd.h>

using namespace hollyfen;

namespace {

constexpr int friendCount = 2000, frameCount = 600;

// Finds the slowest frame of a login, from the opening of the login page until the game has loaded the progress of all friends.
// Nothing is drawn.
void loginWithTwoThousandFriends(benchmark::State& state) {
    if (!rt::programFiles().exists("host/config_prod.json")) return state.SkipWithError("build the target \"assets\" first");
    const auto folder = scratchPath("bench");
    {
        world::World outside;
        drive::Driver driver;
        world::addPlayer(outside, {.network = "vkm", .level = 60, .friends = friendCount});
        world::connectModules(outside, driver.fakeDevice);
        ServerConfig::useSettings(outside.serverSettings());
        driver.options.storageFolder = folder;
        driver.addGame = [] { rt::stage().overlay().add(rt::make<PrePreloaderMobile>()); };
        driver.start();
        for (int second = 0; second < 60 && (!Main::instance || HollyfenLauncherMobile::isLoading()); ++second) driver.run(1);
        driver.run(5);

        double longest = 0;
        for (auto _ : state) {
            MobileNetworkingManager::connectTo("vkm");
            for (int frame = 0; frame < frameCount; ++frame) {
                rt::mailbox::awaitAllResults();
                const double begin = processorMilliseconds(CLOCK_THREAD_CPUTIME_ID);
                rt::app().step();
                longest = std::max(longest, processorMilliseconds(CLOCK_THREAD_CPUTIME_ID) - begin);
            }
        }
        const SocApiUsers& playing = FriendsManager::instance().appFriends();
        if (playing.size() != friendCount || playing.back()->level < 1) state.SkipWithError("not all friends were loaded");
        state.counters["longestFrameMs"] = longest;
    }
    ServerConfig::useSettings({});
    std::filesystem::remove_all(folder);
    state.SetLabel("required: no frame takes more than 50 ms");
}
BENCHMARK(loginWithTwoThousandFriends)->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
