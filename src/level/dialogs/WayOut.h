#pragma once

#include "runtime/data/Value.h"

#include <functional>

namespace hollyfen {

// The ways on which the windows round a level change the screen, and what they ask before.
class WayOut {
public:
    static bool hasLife(); // with those that have come back during the level
    // The game screen with that level. `level` is a "new_game" record: `id`, and the friends' results as `top`.
    static void intoLevel(const rt::Value& level);
    static void handTopToPanel(const rt::Value& level);
    static void toMap(std::function<void()> then = {}); // behind the loading screen
};

} // namespace hollyfen
