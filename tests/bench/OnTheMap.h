#pragma once

#include "FrameTime.h"
#include "Project.h"
#include "app/Display.h"
#include "app/Main.h"
#include "app/PrePreloaderMobile.h"
#include "assets/ServerConfig.h"
#include "drive/Driver.h"
#include "map/Map.h"
#include "play/Progress.h"
#include "runtime/display/Stage.h"
#include "world/Modules.h"
#include "world/People.h"

#include <filesystem>
#include <unistd.h>

namespace hollyfen {

// Runs the whole game with simulated servers. arrive() logs the player in and opens the map.
struct OnTheMap {
    world::World world;
    drive::Driver driver;

    ~OnTheMap() {
        driver.quit();
        std::filesystem::remove_all(driver.options.storage);
    }

    bool arrive(const world::Player& player, int width = 1080, int height = 1920) { // returns true if the map has opened
        world::connect(world, driver.devices);
        world::addPlayer(world, player);
        world::openFacebookSession(world);
        driver.preparations.push_back([&] {
            ServerConfig::use(world.servers());
            storeAllLessonsSeen(player.id);
            storeLastNetwork(player.network);
        });
        driver.options.storage = scratchPath("bench");
        driver.game = [] { rt::stage().overlay().add(rt::make<PrePreloaderMobile>()); };
        driver.resize(width, height);
        driver.start();
        driver.run(20);
        Display::switchScreen(Display::MAP_SCREEN);
        driver.run(5);
        return Map::getInstance().onStage() && Main::player.level() == player.level;
    }
};

} // namespace hollyfen
