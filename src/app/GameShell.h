#pragma once

namespace hollyfen {

// The game's answers to what the toolkit asks of the application around it.
class GameShell {
public:
    static void install(); // before anything is loaded or shown
};

} // namespace hollyfen
