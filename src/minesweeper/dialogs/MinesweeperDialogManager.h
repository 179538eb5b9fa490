#pragma once

#include "base/OwnedCallback.h"

namespace hollyfen {

// Opens the windows of the minesweeper mini-game when the player touches a mine, loses, or returns to the map.
class MinesweeperDialogManager {
public:
    // Must be called after the return to the map. Opens `MinerWinGame` after a win. Otherwise, opens the lobby.
    static void showMain(bool win);
    static void firstExplosionDialog(OwnedCallback<> goOn, OwnedCallback<> lose);
    static void explosionDialog(OwnedCallback<> playAgain, OwnedCallback<> leave);
    // Only calls `leave`, which closes the mini-game's screen. The window about the win opens later on the map, in `showMain`.
    static void showWin(const OwnedCallback<>& leave);
    static void destroyGameDialogs(); // destroys all windows that belong to a running game
};

} // namespace hollyfen
