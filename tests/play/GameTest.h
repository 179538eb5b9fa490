#pragma once

#include "Project.h"
#include "app/Display.h"
#include "app/HollyfenLauncherMobile.h"
#include "app/Main.h"
#include "app/PrePreloaderMobile.h"
#include "drive/Driver.h"
#include "play/Progress.h"
#include "runtime/display/Stage.h"
#include "runtime/store/Files.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace hollyfen {

// A test fixture that runs the whole game, with the pictures and sounds that the build has created.
struct GameTest : testing::Test {
    drive::Driver driver;
    // False: the game believes that the player has already seen all lessons of the tutorial, so that no lesson interrupts the
    // test.
    bool showsLessons = false;

    GameTest() {
        driver.options.renderMode = rt::Renderer::RenderMode::None;
        driver.options.storageFolder = scratchPath("game");
        driver.options.width = 1080;
        driver.options.height = 1920;
        driver.preparations.push_back([this] {
            if (!showsLessons) storeAllLessonsSeen(guestPlayerId);
        });
        driver.addGame = [] { rt::stage().overlay().add(rt::make<PrePreloaderMobile>()); };
    }
    ~GameTest() override {
        driver.quit();
        std::filesystem::remove_all(driver.options.storageFolder);
    }
    void SetUp() override {
        if (!rt::programFiles().exists("host/config_prod.json")) GTEST_SKIP() << "the target \"assets\" is not built";
    }
    void start() {
        driver.start();
        for (int second = 0; second < 30 && !isReady(); ++second) driver.run(1);
        ASSERT_TRUE(isReady());
        driver.run(1);
    }
    static bool isReady() { return Main::instance && Display::isMenu() && !HollyfenLauncherMobile::isLoading(); }
};

} // namespace hollyfen
