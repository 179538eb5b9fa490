#pragma once

namespace hollyfen {

// Decides when to ask for a rating: at most once per run, after some days of play, and when the player is pleased.
class RateDialogManager {
public:
    static inline bool isNeedCheckMoveOrTime = false; // true if only a few moves or seconds are left in the level

    static void firstLaunch(); // starts the waiting time
    static void incVictory();
    static void incFail();
    static void onWheelWin() { isWheelWin_ = true; }
    static void checkOptions(); // called after a win; asks for a rating if it is a good moment

    static void putOff(); // asks again some levels later
    static void neverAgain();

private:
    static bool isEligible();
    static inline bool wasShown_ = false, isWheelWin_ = false;
};

} // namespace hollyfen
