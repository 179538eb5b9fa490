#pragma once

#include <memory>

namespace hollyfen {

class Booster;
class BoosterCursor;

// Boosters without an accept button: an armed booster is used on the first cell that the player touches. A booster that the
// player does not own is bought on the way. The class is complete, but levels use neither it nor its helpers SeveralStepBooster
// and BoosterHand: they use hud/GamePanel_boosters.cpp, which has an accept button. The mini-game only asks this class whether
// the server still has to confirm the use of a booster.
class BoosterManager {
public:
    static constexpr int TIMER_WAIT_DELAY = 5000; // ms until an unanswered report may be sent again

    static inline bool purchaiseBoosterOnServer = false; // true while the report of a booster's use is unanswered
    static void refreshLastUseBooster();                 // sends the report again, without spending a second booster
    static void startTimerWait();
    static void completeTimerWait();
    static void onUpdateDone();

    // The state of the following functions ends with the level.
    static void proceedTouch(const std::shared_ptr<Booster>& booster); // arms or drops the booster, or uses it at once
    static void deactivateManualBooster();
    static void upCursor();
    static BoosterCursor* getCursor();
    static int useCount();
    static void destructor();
};

} // namespace hollyfen
