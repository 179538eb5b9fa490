#pragma once

#include "Project.h"
#include "app/Display.h"
#include "app/Main.h"
#include "app/PrePreloaderMobile.h"
#include "assets/Deployment.h"
#include "drive/Driver.h"
#include "map/Map.h"
#include "play/Progress.h"
#include "runtime/display/Stage.h"
#include "world/Modules.h"
#include "world/People.h"

#include <GLES3/gl3.h>
#include <chrono>
#include <filesystem>
#include <unistd.h>

namespace hollyfen {

// The real game at 1080 x 1920, with a player who is logged in.
struct OnTheMap {
    world::World world;
    drive::Driver driver;

    ~OnTheMap() {
        driver.quit();
        std::filesystem::remove_all(driver.options.storage);
    }

    bool arrive(const world::Player& player) {
        world::connect(world, driver.devices);
        world::join(world, player);
        world::openFacebookSession(world);
        driver.preparations.push_back([&] {
            Deployment::use(world.servers());
            storeAllLessonsSeen(player.id);
            storeLastNetwork(player.network);
        });
        driver.options.storage = scratchPath("bench");
        driver.game = [] { rt::stage().above().add(rt::make<PrePreloaderMobile>()); };
        driver.resize(1080, 1920);
        driver.start();
        driver.run(20);
        Display::switchScreen(Display::MAP_SCREEN);
        driver.run(5);
        return Map::getInstance().onStage() && Main::player.level() == player.level;
    }
};

// The milliseconds of what the player does and of the frame after it, drawn to its last pixel.
template <class Deed>
double timeFrameAfter(const Deed& deed) {
    const auto start = std::chrono::steady_clock::now();
    deed();
    rt::app().step(true);
    glFinish();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

} // namespace hollyfen
