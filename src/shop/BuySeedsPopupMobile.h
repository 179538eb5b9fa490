#pragma once

#include "runtime/data/Value.h"

#include <map>
#include <string>

namespace hollyfen {

// Stores the current sales of gold packs, in which the player gets extra gold. This class is not a window, in spite of its name.
class BuySeedsPopupMobile {
public:
    BuySeedsPopupMobile() = delete;

    // Replaces all sales. `gold`: extra gold for each product name, for example {"coins_pack_100": 20}. `secondsLeft`: number of
    // seconds until the sale of each product ends. If a product is missing in `secondsLeft`, its sale has no time limit.
    static void setSales(const rt::Value& gold, const rt::Value& secondsLeft);
    // Returns the extra gold that the player gets with this product. 0: the product is not on sale.
    static int bonusGoldOf(const std::string& product);
    // Returns the number of seconds until the sale of this product ends. Infinite: no time limit. 0: the product is not on sale.
    static double saleSecondsLeft(const std::string& product);
    // Returns the number of seconds until all sales have ended. Infinite: at least one sale has no time limit. 0: no product is
    // on sale.
    static double saleSecondsLeft();

private:
    struct Sale {
        int bonusGold;
        // Time when the sale ends, see rt::wallClock(). Timestamp::serverTime() is not suitable, because the server may adjust it
        // during the sale.
        double endTime;
    };
    static inline std::map<std::string, Sale> sales_;
};

} // namespace hollyfen
