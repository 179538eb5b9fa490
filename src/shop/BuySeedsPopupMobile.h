#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// The sale at the bank, as the save server has announced it. The map's panel counts its times down.
class BuySeedsPopupMobile {
public:
    BuySeedsPopupMobile() = delete;

    static inline rt::Value stock, actionTime; // by product: gold on top of a pack, and the seconds left of that sale

    static int bonusOf(const std::string& product); // 0 once its time is up; a sale without a time has no end
    static int biggestActionTimeSec();              // of all sales; worked out once for each `actionTime`
    static void setBiggestActionTimeSec(int seconds);
    static void clearStock();

private:
    static inline rt::Value measured_;
    static inline int biggest_ = 0;
};

} // namespace hollyfen
