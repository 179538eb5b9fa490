#pragma once

#include "base/OwnedCallback.h"

namespace hollyfen {

// Opens the windows of the minesweeper mini-game when the player touches a mine, loses, or returns to the map.
class MinesweeperDialogManager {
public:
    // Must be called after the return to the map. Opens the window about the win after a win. Otherwise, opens the lobby.
    static void showMain(bool win);
    static void firstExplosionDialog(OwnedCallback<> goOn, OwnedCallback<> lose);
    static void explosionDialog(OwnedCallback<> playAgain, OwnedCallback<> leave);
    static void showWin();            // opens the window about the win; must be called on the map
    static void destroyGameDialogs(); // destroys all windows that belong to a running game
};

} // namespace hollyfen
