#pragma once

#include <memory>

namespace hollyfen {

class Booster;
class BoosterCursor;

// Lets the player use boosters without an accept button: the booster is used on the first cell that the player touches.
//
// At present, levels use GamePanel instead. The minesweeper mini-game uses this class only to check whether the server has
// confirmed the last use of a booster.
class BoosterManager {
public:
    // For this many milliseconds after the use of a booster, refreshLastUseBooster() does nothing.
    static constexpr int TIMER_WAIT_DELAY = 5000;

    static inline bool purchaiseBoosterOnServer = false; // true while the server still has to confirm the use of a booster
    static void refreshLastUseBooster(); // reports the last use of a booster to the server again; does not use up another booster
    static void startTimerWait();
    static void completeTimerWait();
    static void onUpdateDone();

    // The following functions are for the running level. When the level ends, the selected booster is deselected.
    static void proceedTouch(const std::shared_ptr<Booster>& booster); // selects or deselects the booster, or uses it immediately
    static void deactivateManualBooster();
    static void upCursor();
    static BoosterCursor* getCursor();
    static int useCount();
    static void reset();
};

} // namespace hollyfen
