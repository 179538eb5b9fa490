#pragma once

#include "runtime/anim/Time.h"
#include "runtime/data/Value.h"

namespace hollyfen {

// Not built yet.
class WheelOfFortuneManager {
public:
    static WheelOfFortuneManager& instance() {
        static WheelOfFortuneManager manager;
        return manager;
    }
    static bool haveFailedTry() { return false; } // a paid turn that was not played yet
    static bool canShow() { return false; }
    static double getLastTurnTime() { return rt::wallClock() * 1000; } // milliseconds; now, before the first turn
    void setData(const rt::Value&) {}
    void checkWinLevel() {}
    void checkFailLevel(int, bool = false) {}
};

} // namespace hollyfen
