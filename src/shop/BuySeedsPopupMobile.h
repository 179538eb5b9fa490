#pragma once

#include "runtime/data/Value.h"

#include <map>
#include <string>

namespace hollyfen {

// The current sales of gold packs. This class is not a window.
class BuySeedsPopupMobile {
public:
    BuySeedsPopupMobile() = delete;

    // `gold`: extra gold by product name. `secondsLeft`: products without an entry have no time limit
    static void setStock(const rt::Value& gold, const rt::Value& secondsLeft);
    // Returns the extra gold that the player gets with this product. 0: the product is not on sale.
    static int bonusOf(const std::string& product);
    // Returns the sale's remaining seconds. Infinite: no time limit. 0: no sale
    static double secondsLeft(const std::string& product);
    // Returns the longest remaining time of all sales, in seconds.
    static double secondsLeft();

private:
    struct Sale {
        int gold;
        // See rt::wallClock(). The server may adjust Timestamp::time() during the sale.
        double end;
    };
    static inline std::map<std::string, Sale> sales_;
};

} // namespace hollyfen
