#pragma once

#include "Project.h"
#include "app/Display.h"
#include "app/Main.h"
#include "assets/Res.h"
#include "assets/Root3dAsset.h"
#include "base/DimensionManager.h"
#include "base/lang/LangManager.h"
#include "data/EmbeddedData.h"
#include "drive/Driver.h"
#include "runtime/display/Stage.h"
#include "runtime/store/Files.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <unistd.h>

namespace hollyfen {

// Starts only the display of the game, without the map and the levels. Tests use it to show single widgets, dialogs and panels.
class WidgetScreen : public testing::Test {
protected:
    explicit WidgetScreen(rt::Renderer::RenderMode mode = rt::Renderer::RenderMode::None) {
        driver.options.renderMode = mode;
        driver.options.storageFolder = scratchPath("widgets");
        driver.options.width = 1080;
        driver.options.height = 1920;
        driver.addGame = [this] {
            rt::stage().content().add(rt::make<Root3d>());
            main = rt::make<Main>();
            DimensionManager::init();
            DimensionManager::dispatcher().on(DimensionManager::RESIZE, main.get(), &Main::onResize);
            Res::langData["en"] = embeddedFile("lang/en.xml");
            LangManager::load("en");
            Display::getInstance().removeMainScreen(); // an earlier test may have left its screen open
            LevelLoadingPanel::onScreen = LevelLoadingPanel::shownWithoutCook = false;
            main->onResize();
            screen().add(Dialog::layer());
        };
        driver.start();
        driver.run(0.1); // the stage becomes visible a moment after its size was set
    }
    ~WidgetScreen() override {
        for (const std::string& atlas : atlases_) Root3dAsset::unloadAsset(atlas);
        main->dispose();
        main.reset();
        driver.quit();
        std::filesystem::remove_all(driver.options.storageFolder);
    }

    static rt::Sprite& screen() { return Root3d::instance->gameContainer(); }
    // Installs the given atlases. Only needed by tests that check pictures, because most widgets also work without their
    // pictures.
    void installAtlases(std::initializer_list<const char*> atlases) {
        const std::filesystem::path packed =
            std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "assets/HD";
        for (const std::string atlas : atlases) {
            std::stringstream texture, descriptor;
            texture << std::ifstream(packed / (atlas + ".astc"), std::ios::binary).rdbuf();
            descriptor << std::ifstream(packed / (atlas + ".xml")).rdbuf();
            rt::storage().write("android/HD/" + atlas + ".astc", texture.str());
            Root3dAsset::XMLArray[atlas] = descriptor.str();
            Root3dAsset::unloadAsset(atlas);
            atlases_.push_back(atlas);
        }
    }
    template <class Test>
    double runUntil(Test test, double timeout = 10) {
        int frames = 0;
        for (; !test() && frames < timeout * 60; ++frames) driver.run(1 / 60.0);
        return frames / 60.0;
    }
    // Moves the finger to this point. `driver.hold` must have been called before.
    void dragTo(rt::Point to) {
        rt::stage().touch(1, rt::TouchPhase::Moved, to);
        driver.run(1 / 60.0);
    }

    drive::Driver driver;
    std::shared_ptr<Main> main;

private:
    std::vector<std::string> atlases_;
};

} // namespace hollyfen
