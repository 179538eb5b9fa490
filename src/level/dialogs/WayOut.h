#pragma once

#include "runtime/data/Value.h"

#include <functional>

namespace hollyfen {

// The screen changes that the dialogs before and after a level need, and the check for a remaining life.
class WayOut {
public:
    static bool hasLife(); // true if the player has a life; counts lives that have regenerated during the level
    // Opens the game screen with a level. `level` is a "new_game" record: `id`, and the friends' results as `top`.
    static void intoLevel(const rt::Value& level);
    static void handTopToPanel(const rt::Value& level);
    static void toMap(std::function<void()> then = {}); // shows the loading screen, changes to the map and calls `then`
};

} // namespace hollyfen
