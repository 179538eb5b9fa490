#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Placeholders for reports about the game's start. No service collects these reports.
struct Track {
    static void app_launched(const rt::Value& /*parameters*/) {}
    static void app_inited() {}   // called when the player's profile and friends have loaded
    static void app_authed() {}   // called when the player's progress has loaded
    static void app_complete() {} // called when the main menu is shown
};

} // namespace hollyfen
