#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// How far the start has come, for a collector of its own. The game is delivered without one.
struct Track {
    static void app_launched(const rt::Value& /*parameters*/) {}
    static void app_inited() {}   // the social network answers
    static void app_authed() {}   // the player is known
    static void app_complete() {} // the menu stands
};

} // namespace hollyfen
