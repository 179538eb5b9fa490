#pragma once

#include "play/WorldTest.h"
#include "runtime/data/Json.h"
#include "runtime/display/Text.h"
#include "toolkit/windows/Dialog.h"

#include <algorithm>

namespace hollyfen {

// Helpers for tests of the shop's windows.
struct ShopTest : WorldTest {
    static constexpr double windowSeconds = 2; // long enough for a window to open or close

    void press(const std::string& path, double seconds = windowSeconds) {
        driver.press(path);
        driver.run(seconds);
    }
    void pressBack() {
        driver.pressKey("back");
        driver.run(1);
    }
    void goToMap() { press("btnPlay", 5); }
    void openGoldShop() { press("panelSeeds/btnAdd"); }
    void goToGoldShop() {
        goToMap();
        openGoldShop();
    }
    void leaveGameAndReturn() {
        driver.sendToBackground();
        driver.bringToForeground();
        driver.run(3);
    }
    // Sets the special offers and settings that the simulated save server sends to the game.
    void setStock(const std::string& json) {
        for (const rt::Value stock = rt::json::parse(json).value(); const auto& [name, value] : stock.members())
            world.serverData("stock").set(name, value);
    }

    std::string textOf(const std::string& path) const {
        const auto* const text = dynamic_cast<rt::Text*>(driver.find(path));
        return text ? text->text() : "there is no text " + path;
    }
    bool showsText(const std::string& text) const { return driver.visibleTexts().find(text) != std::string::npos; }
    // Returns the class names of all open windows, from bottom to top.
    static std::string windowNames() {
        std::string names;
        for (const auto& window : Dialog::createdDialogs()) names += (names.empty() ? "" : " ") + drive::className(*window);
        return names;
    }
    // Returns the names of all objects in the same container as the object `path`.
    std::string siblingNames(const std::string& path) const {
        std::string names;
        if (const rt::DisplayObject* const one = driver.find(path))
            for (const auto& each : one->parent()->childList()) names += (names.empty() ? "" : " ") + each->name();
        return names;
    }
    int finishedOrderCount() {
        const rt::Value orders = world.serverData("orders");
        return int(std::ranges::count_if(orders.members(), [](const auto& order) { return order.second["finished"].boolean(); }));
    }
};

} // namespace hollyfen
