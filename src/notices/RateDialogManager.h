#pragma once

namespace hollyfen {

// When to ask for a rating: a player who has stayed a while, at a moment when he is pleased, and once in a run.
class RateDialogManager {
public:
    static inline bool isNeedCheckMoveOrTime = false; // the level that is played is down to its last moves or seconds

    static void firstLaunch(); // the waiting time begins
    static void incVictory();
    static void incFail();
    static void onWheelWin() { isWheelWin_ = true; }
    static void checkOptions(); // at a win

    static void putOff(); // for some levels
    static void neverAgain();

private:
    static bool isEligible();
    static inline bool wasShown_ = false, isWheelWin_ = false;
};

} // namespace hollyfen
