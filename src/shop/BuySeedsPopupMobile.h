#pragma once

#include "runtime/data/Value.h"

#include <map>
#include <string>

namespace hollyfen {

// The sale at the bank, as the save server has announced it: gold on top of a pack, which goes by the name of its product. What
// is kept of a sale is its end, so nobody has to count it down.
class BuySeedsPopupMobile {
public:
    BuySeedsPopupMobile() = delete;

    static void setStock(const rt::Value& gold, const rt::Value& secondsLeft); // by product; a sale without a time has no end
    static int bonusOf(const std::string& product);                            // 0 without a sale
    static double secondsLeft(const std::string& product);                     // infinite without an end, 0 without a sale
    static double secondsLeft();                                               // of the sale that lasts longest

private:
    struct Sale {
        int gold;
        double end; // by the device's clock: the server may set the game's right at any moment
    };
    static inline std::map<std::string, Sale> sales_;
};

} // namespace hollyfen
