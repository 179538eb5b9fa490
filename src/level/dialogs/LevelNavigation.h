#pragma once

#include "base/OwnedCallback.h"
#include "runtime/data/Value.h"

#include <functional>

namespace hollyfen {

// Opens a level or returns to the map. Used by the dialogs that appear before and after a level.
class LevelNavigation {
public:
    static bool hasLife(); // also counts lives that have regenerated during a level
    // Tells the server that a level starts, and takes a life. Then calls `then`.
    static void spendLifeForLevel(OwnedCallback<> then = {});
    // Opens a level. `level` is a record {id, top}: the number of the level, and the friends' scores on this level.
    static void openLevel(const rt::Value& level);
    static void passFriendScoresToPanel(const rt::Value& level); // for the next GamePanel
    static void openMap(std::function<void()> then = {});        // shows the loading screen, then opens the map and calls `then`
};

} // namespace hollyfen
