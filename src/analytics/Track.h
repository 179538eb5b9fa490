#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Placeholders for reports about the steps of the game's start. The game has no service that collects these reports, so the
// functions are empty.
struct Track {
    static void app_launched(const rt::Value& /*parameters*/) {}
    static void app_inited() {}   // called when the player's profile and friends have loaded
    static void app_authed() {}   // called when the player's progress has loaded
    static void app_complete() {} // called when the main menu is shown
};

} // namespace hollyfen
