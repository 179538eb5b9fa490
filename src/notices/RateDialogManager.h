#pragma once

#include "base/SharedManager.h"
#include "base/Timestamp.h"

namespace hollyfen {

// Not built yet.
class RateDialogManager {
public:
    static inline bool isNeedCheckMoveOrTime = false; // the last moves or seconds ran out
    static void checkOptions() {}                     // shows the prompt when the player has won or lost enough
    static void incVictory() {}
    static void incFail() {}
    static void onWheelWin() {}
    static void firstLaunch() { // the waiting time of the rating prompt begins
        SharedManager::setSetting("new_rate_dialog_never", "firstData", double(Timestamp::time()) * 1000);
    }
};

} // namespace hollyfen
