#pragma once

#include "runtime/data/Value.h"

#include <algorithm>

namespace hollyfen {

// Not built yet.
class BuySeedsPopupMobile {
public:
    static inline rt::Value stock, actionTime; // by product: gold on top of a pack, and the seconds left of that sale

    // Of all sales. It is worked out once for each `actionTime`; the map's panel counts it down.
    static int biggestActionTimeSec() {
        if (!actionTime.same(measured_)) {
            int biggest = 0;
            for (const auto& [product, left] : actionTime.members()) biggest = std::max(biggest, left.integer());
            setBiggestActionTimeSec(biggest);
        }
        return biggest_;
    }
    static void setBiggestActionTimeSec(int seconds) {
        measured_ = actionTime;
        biggest_ = std::max(0, seconds);
    }
    static void clearStock() {
        stock = rt::Value::record();
        actionTime = rt::Value::record();
    }

private:
    static inline rt::Value measured_;
    static inline int biggest_ = 0;
};

} // namespace hollyfen
