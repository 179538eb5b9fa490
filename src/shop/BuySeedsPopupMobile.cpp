#include "shop/BuySeedsPopupMobile.h"

#include <algorithm>

namespace hollyfen {

int BuySeedsPopupMobile::bonusOf(const std::string& product) {
    const rt::Value left = actionTime[product];
    return left.exists() && left.number() <= 0 ? 0 : std::max(0, stock[product].integer());
}

int BuySeedsPopupMobile::biggestActionTimeSec() {
    if (!actionTime.same(measured_)) {
        int biggest = 0;
        for (const auto& [product, left] : actionTime.members()) biggest = std::max(biggest, left.integer());
        setBiggestActionTimeSec(biggest);
    }
    return biggest_;
}

void BuySeedsPopupMobile::setBiggestActionTimeSec(int seconds) {
    measured_ = actionTime;
    biggest_ = std::max(0, seconds);
}

void BuySeedsPopupMobile::clearStock() {
    stock = rt::Value::record();
    actionTime = rt::Value::record();
}

} // namespace hollyfen
