#pragma once

#include "base/Timestamp.h"

namespace hollyfen {

// The New Year amulet refills all lives every hour. Once started, the timer runs until `forget`, even after the amulet has
// expired.
class AmuletData {
public:
    static constexpr int RECOVERY_ALL_LIVE = Timestamp::HOUR;

    static void setNewYearAmuletTime(int seconds); // seconds until the next refill
    static void startTimer();
    static void forget();                  // stops the timer; called when the account changes
    static int minutesToRecoveryAllLife(); // at least 1

private:
    static void tick();
};

} // namespace hollyfen
