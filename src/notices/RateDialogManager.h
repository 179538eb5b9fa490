#pragma once

namespace hollyfen {

// Decides when the game asks the player for a rating: at most once per run, not in the first three days, and only when the player
// is probably pleased, for example after three wins in a row.
class RateDialogManager {
public:
    static inline bool isNeedCheckMoveOrTime = false; // true if only a few moves or seconds are left in the current level

    static void firstLaunch(); // must be called when the game is started for the first time; begins the wait of three days
    static void incVictory();
    static void incFail();
    static void onWheelWin() { isWheelWin_ = true; }
    static void checkOptions(); // called after each win; asks for a rating if this is a good moment

    static void putOff();     // the game may ask again when the player has reached ten more levels
    static void neverAgain(); // the game never asks again

private:
    static bool isEligible();
    static inline bool wasShown_ = false, isWheelWin_ = false;
};

} // namespace hollyfen
