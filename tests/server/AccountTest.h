#pragma once

#include "play/WorldTest.h"

#include "data/ShopListItems.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "server/PlayerSave.h"
#include "social/PellSocApi.h"

namespace hollyfen {

// Describes a save or an account at the game server as a text, for example "level 3 lives 5 gold 30 passed 2 2x3". Here, "passed
// 2" means two won levels, and "2x3" means three boosters with the id 2.
inline std::string possessionsText(const rt::Value& save) {
    const rt::Value user = save["user"], boosters = save["user_boosters"];
    std::map<int, int> items;
    for (const rt::Value& item : boosters.items())
        if (item["count"].integer() != 0) items[item["booster_id"].integer()] += item["count"].integer();
    std::string text = fmt::format("level {} lives {} gold {} passed {}", user["level"].integer(), user["life"].integer(),
                                   user["coins"].integer(), save["levels"].size());
    for (const auto& [id, count] : items) text += fmt::format(" {}x{}", id, count);
    return text;
}

struct AccountTest : WorldTest {
    static rt::Value parseJson(const std::string& text) { return rt::json::parse(text).value(); }
    static std::string myPossessions() { return possessionsText(Connection::load()); }
    static ShopListItems::Item shopItem(int id) { return ShopListItems::getInstance().getBoosterById(id); }
    // Returns a callback that appends `what` to the text `callbackLog`.
    OwnedCallback<> createCallback(const std::string& what) {
        return {&listener, [this, what] { callbackLog += what + " "; }};
    }
    bool showsText(const std::string& text) const { return driver.visibleTexts().find(text) != std::string::npos; }
    void press(const std::string& name, double seconds = 3) {
        driver.press(name);
        driver.run(seconds);
    }
    // Switches the internet connection on or off, and waits until the game has noticed the change.
    void setOnline(bool on) {
        driver.setNetwork(on ? rt::NetworkAccess::Loopback : rt::NetworkAccess::Off);
        driver.run(10);
    }

    rt::CallbackOwner listener;
    std::string callbackLog;
};

} // namespace hollyfen
