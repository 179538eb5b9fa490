#pragma once

namespace hollyfen {

// Installs the game's implementation of Shell, the interface through which base/, assets/ and toolkit/ call the application.
class GameShell {
public:
    static void install(); // must be called before anything is loaded or shown
};

} // namespace hollyfen
