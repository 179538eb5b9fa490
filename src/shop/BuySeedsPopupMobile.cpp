#include "shop/BuySeedsPopupMobile.h"

#include "runtime/anim/Time.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace hollyfen {
namespace {

double now() { return std::floor(rt::wallClock()); }

} // namespace

// Called when the server has sent the current sales of gold packs. During a sale, the player gets extra gold with a pack.
// Replaces all old sales.
// - gold: the extra gold for each product, for example {"coins_pack_100": 20}
// - secondsLeft: the number of seconds until each sale ends. If a product is missing here, its sale has no time limit.
void BuySeedsPopupMobile::setSales(const rt::Value& gold, const rt::Value& secondsLeft) {
    sales_.clear();

    // Store the extra gold and the time when the sale ends. This time is infinite if the sale has no time limit.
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
