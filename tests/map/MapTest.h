#pragma once

#include "map/Map.h"
#include "map/MapLevel.h"
#include "play/WorldTest.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {

// Base class for tests on the map. Its functions that open the map wait until the loading screen has closed.
struct MapTest : WorldTest {
    void openMapAsGuest(int level) {
        startAsGuest(level);
        enterMap();
    }
    void openMapAs(const world::Player& who) {
        startLoggedIn(who);
        enterMap();
    }
    void enterMap() {
        press("btnPlay", 3);
        ASSERT_TRUE(map().isOnStage());
    }
    void press(const std::string& path, double seconds = 1) {
        driver.press(path);
        driver.run(seconds);
    }
    static Map& map() { return Map::getInstance(); }
    bool isVisible(const std::string& path) const {
        const rt::DisplayObject* object = driver.find(path);
        while (object && object->isVisible() && object->parent()) object = object->parent();
        return object == &rt::stage();
    }
    std::string textOf(const std::string& path) const { return dynamic_cast<const rt::Text&>(*driver.find(path)).text(); }
    bool showsText(const std::string& text) const { return driver.visibleTexts().find(text) != std::string::npos; }
};

} // namespace hollyfen
