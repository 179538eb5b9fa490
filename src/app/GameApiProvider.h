#pragma once

namespace hollyfen {

// Provides the game's implementation of GameApi. The folders base/, assets/ and toolkit/ call the rest of the game only through
// the interface GameApi.
class GameApiProvider {
public:
    static void registerGameApi(); // must be called before anything is loaded or shown
};

} // namespace hollyfen
