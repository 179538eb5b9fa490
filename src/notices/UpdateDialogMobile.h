#pragma once

namespace hollyfen {

// A placeholder for a window that would tell the player what is new in this version of the game. The game has no such window.
struct UpdateDialogMobile {
    static constexpr bool hasInstance() { return false; }
    static void hideForced() {}
};

} // namespace hollyfen
