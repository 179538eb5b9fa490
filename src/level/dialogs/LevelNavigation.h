#pragma once

#include "runtime/data/Value.h"

#include <functional>

namespace hollyfen {

class LevelNavigation {
public:
    static bool hasLife(); // true if the player has at least one life; also counts lives that have regenerated during a level
    // Opens a level. `level`: a record {id, top} with the level's number and the friends' scores.
    static void openLevel(const rt::Value& level);
    static void passScoresToPanel(const rt::Value& level); // passes the friends' scores to the next GamePanel
    static void toMap(std::function<void()> then = {});    // shows the loading screen, then opens the map and calls `then`
};

} // namespace hollyfen
