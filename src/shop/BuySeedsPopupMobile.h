#pragma once

#include "runtime/data/Value.h"

#include <map>
#include <string>

namespace hollyfen {

// Stores the current sales of gold packs, which the save server announces. During a sale, the player gets extra gold with certain
// packs. Each pack is identified by its product name, for example "coins_pack_100". This class is not a window, in spite of its
// name.
class BuySeedsPopupMobile {
public:
    BuySeedsPopupMobile() = delete;

    // Replaces all sales. The keys of both records are product names. `gold` contains the extra gold, and `secondsLeft` the
    // number of seconds until the sale ends. A product without an entry in `secondsLeft` is on sale without a time limit.
    static void setStock(const rt::Value& gold, const rt::Value& secondsLeft);
    // Returns the extra gold that the player gets with this product. 0: the product is not on sale.
    static int bonusOf(const std::string& product);
    // Returns the number of seconds until the sale of this product ends. Infinite: no time limit. 0: the product is not on sale.
    static double secondsLeft(const std::string& product);
    // Returns the number of seconds until all sales have ended. Infinite: at least one sale has no time limit. 0: no product is
    // on sale.
    static double secondsLeft();

private:
    struct Sale {
        int gold;
        // Time when the sale ends, see rt::wallClock(). Timestamp::time() is not suitable, because the server may adjust it
        // during the sale.
        double end;
    };
    static inline std::map<std::string, Sale> sales_;
};

} // namespace hollyfen
