#include "shop/BuySeedsPopupMobile.h"

#include "runtime/anim/Time.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace hollyfen {
namespace {

double now() { return std::floor(rt::wallClock()); }

} // namespace

void BuySeedsPopupMobile::setSales(const rt::Value& gold, const rt::Value& secondsLeft) {
    sales_.clear();
    for (const auto& [product, bonus] : gold.members())
        if (bonus.integer() > 0)
            sales_[product] = {bonus.integer(), now() + secondsLeft[product].number(std::numeric_limits<double>::infinity())};
}

int BuySeedsPopupMobile::bonusGoldOf(const std::string& product) {
    return saleSecondsLeft(product) > 0 ? sales_.at(product).bonusGold : 0;
}

double BuySeedsPopupMobile::saleSecondsLeft(const std::string& product) {
    const auto sale = sales_.find(product);
    return sale == sales_.end() ? 0 : std::max(0.0, sale->second.endTime - now());
}

double BuySeedsPopupMobile::saleSecondsLeft() {
    double longest = 0;
    for (const auto& [product, sale] : sales_) longest = std::max(longest, saleSecondsLeft(product));
    return longest;
}

} // namespace hollyfen
