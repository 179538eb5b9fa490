#pragma once

#include "base/Timestamp.h"

namespace hollyfen {

// The timer of the New Year amulet, which refills all lives every hour. The timer runs until `stopTimer()` is called, even if the
// amulet has expired.
class AmuletData {
public:
    static constexpr int RECOVERY_ALL_LIVE = Timestamp::HOUR;

    static void setNewYearAmuletTime(int seconds); // sets the time until the lives are refilled
    static void startTimer();
    static void stopTimer();               // must be called when the player's account changes
    static int minutesToRecoveryAllLife(); // returns the number of minutes until the lives are refilled, but at least 1

private:
    static void countDownToLivesRefill();
};

} // namespace hollyfen
