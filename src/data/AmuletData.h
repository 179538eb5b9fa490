#pragma once

#include "base/Timestamp.h"

namespace hollyfen {

// The New Year amulet refills all lives every hour. Once it has begun it goes on until the player leaves, also after its time.
class AmuletData {
public:
    static constexpr int RECOVERY_ALL_LIVE = Timestamp::HOUR;

    static void setNewYearAmuletTime(int seconds); // left until the next refill
    static void startTimer();
    static void forget();                  // the player who had it
    static int minutesToRecoveryAllLife(); // at least 1

private:
    static void tick();
};

} // namespace hollyfen
