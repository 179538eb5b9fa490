#pragma once

namespace hollyfen {

// Decides when the game asks for a rating: only when the player is probably pleased, and at most once per run.
class RateDialogManager {
public:
    static inline bool isNeedCheckMoveOrTime = false; // true if few moves or seconds were left in the current level

    // Must be called at the very first start of the game. In the next three days, the game does not ask for a rating.
    static void firstLaunch();
    static void incVictory();
    static void incFail();
    static void onWheelWin() { hasWonOnWheel_ = true; }
    static void checkOptions(); // called after each win; asks for a rating if this is a good moment

    static void askAgainLater(); // the game does not ask again until the player has reached ten more levels
    static void neverAskAgain();

private:
    static bool canAskForRating();
    static inline bool wasDialogShown_ = false, hasWonOnWheel_ = false;
};

} // namespace hollyfen
