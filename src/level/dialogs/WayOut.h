#pragma once

#include "runtime/data/Value.h"

#include <functional>

namespace hollyfen {

// Functions with which the dialogs before and after a level open the level or return to the map.
class WayOut {
public:
    static bool hasLife(); // true if the player has at least one life, including lives that have regenerated during the level
    // Opens a level. `level` is a record {id, top}: the number of the level, and the friends' results on it.
    static void intoLevel(const rt::Value& level);
    static void handTopToPanel(const rt::Value& level); // passes the friends' results to the next GamePanel
    static void toMap(std::function<void()> then = {}); // shows the loading screen, then opens the map and calls `then`
};

} // namespace hollyfen
