#pragma once

namespace hollyfen {

// Installs the Shell through which base/, assets/ and toolkit/ call the game.
class GameShell {
public:
    static void install(); // must be called first when the program starts
};

} // namespace hollyfen
