#pragma once

namespace hollyfen {

// Installs the game's implementation of Shell. The folders base/, assets/ and toolkit/ call the rest of the game only through the
// interface Shell.
class GameShell {
public:
    static void install(); // must be called before anything is loaded or shown
};

} // namespace hollyfen
