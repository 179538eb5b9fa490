#pragma once

namespace hollyfen {

// Installs the game's implementation of Shell. The folders base/, assets/ and toolkit/ call the rest of the game only through the
// interface Shell.
class GameApiProvider {
public:
    static void registerGameApi(); // must be called before anything is loaded or shown
};

} // namespace hollyfen
