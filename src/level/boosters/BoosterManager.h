#pragma once

#include <memory>

namespace hollyfen {

class Booster;
class BoosterCursor;

// Boosters at one tap: armed, then used on the first cell that is touched, and bought on the way when the player has none.
// Complete, but nothing in a level calls it, nor SeveralStepBooster and BoosterHand, which belong to it: the level's own flow,
// with a button to accept, is hud/GamePanel_boosters.cpp. The mini-game asks here whether a use still waits for the server.
class BoosterManager {
public:
    static constexpr int TIMER_WAIT_DELAY = 5000; // milliseconds after a report in which it is not repeated

    static inline bool purchaiseBoosterOnServer = false; // a use was reported, and the answer has not come
    static void refreshLastUseBooster();                 // reports it again; no second booster is spent
    static void startTimerWait();
    static void completeTimerWait();
    static void onUpdateDone();

    // All of this ends with the level.
    static void proceedTouch(const std::shared_ptr<Booster>& booster); // arms it, drops it, or uses it at once
    static void deactivateManualBooster();
    static void upCursor();
    static BoosterCursor* getCursor();
    static int useCount();
    static void destructor();
};

} // namespace hollyfen
