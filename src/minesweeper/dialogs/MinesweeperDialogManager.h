#pragma once

#include "base/OwnedCall.h"

namespace hollyfen {

// Opens the windows of the minesweeper mini-game when the player touches a mine, loses, or returns to the map.
class MinesweeperDialogManager {
public:
    // Opens `MinerWinGame` after a win, else the lobby. The map must be visible.
    static void showMain(bool win);
    static void firstExplosionDialog(OwnedCall<> goOn, OwnedCall<> lose);
    static void explosionDialog(OwnedCall<> playAgain, OwnedCall<> leave);
    // Only calls `leave`. The window about the win opens later, in `showMain`.
    static void showWin(const OwnedCall<>& leave);
    static void dropGameDialogs(); // destroys all windows that belong to a running game
};

} // namespace hollyfen
