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

// Runs the whole game with simulated servers. openMap() logs the player in and opens the map.
struct BenchmarkGame {
    world::World world;
    drive::Driver driver;

    ~BenchmarkGame() {
        driver.quit();
        std::filesystem::remove_all(driver.options.storageFolder);
    }

    bool openMap(const world::Player& player, int width = 1080, int height = 1920) { // returns true if the map has opened
        world::connectModules(world, driver.fakeDevice);
        world::addPlayer(world, player);
        world::openFacebookSession(world);
        driver.preparations.push_back([&] {
            ServerConfig::useSettings(world.serverSettings());
            storeAllLessonsSeen(player.id);
            storeLastNetwork(player.network);
        });
        driver.options.storageFolder = scratchPath("bench");
        driver.addGame = [] { rt::stage().overlay().add(rt::make<PrePreloaderMobile>()); };
        driver.resize(width, height);
        driver.start();
        driver.run(20);
        Display::switchScreen(Display::MAP_SCREEN);
        driver.run(5);
        return Map::getInstance().isOnStage() && Main::player.level() == player.level;
    }
};

} // namespace hollyfen
