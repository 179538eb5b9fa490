#pragma once

#include "base/OwnedCall.h"

namespace hollyfen {

// Chooses the windows at the turning points of a game, and notes each of these in the log.
class MinesweeperDialogManager {
public:
    static void showMain(bool win); // back on the map
    static void firstExplosionDialog(OwnedCall<> goOn, OwnedCall<> lose);
    static void explosionDialog(OwnedCall<> playAgain, OwnedCall<> leave);
    static void showWin(const OwnedCall<>& leave); // no window yet: `showMain` opens it on the map
    static void dropGameDialogs();                 // those that are still open or waiting when the screen goes
};

} // namespace hollyfen
