#pragma once

#include "base/OwnedCall.h"

namespace hollyfen {

// Opens the right window when the player touches a mine, loses, wins or returns to the map, and logs these events.
class MinesweeperDialogManager {
public:
    static void showMain(bool win); // must be called after the return to the map
    static void firstExplosionDialog(OwnedCall<> goOn, OwnedCall<> lose);
    static void explosionDialog(OwnedCall<> playAgain, OwnedCall<> leave);
    static void showWin(const OwnedCall<>& leave); // only calls `leave`: `showMain` opens the window on the map
    static void dropGameDialogs();                 // destroys all windows that belong to a running game
};

} // namespace hollyfen
