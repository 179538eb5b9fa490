#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Would report the progress of the game's start to a separate collector. The game has no such collector, so the functions are
// empty.
struct Track {
    static void app_launched(const rt::Value& /*parameters*/) {}
    static void app_inited() {}   // the social network has answered
    static void app_authed() {}   // the player is known
    static void app_complete() {} // the menu is shown
};

} // namespace hollyfen
