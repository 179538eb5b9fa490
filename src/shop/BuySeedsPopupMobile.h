#pragma once

#include "runtime/data/Value.h"

#include <map>
#include <string>

namespace hollyfen {

// The bank's current sale as announced by the save server: extra gold for certain packs. A pack is identified by its product
// name. The end time of each sale is stored, so no countdown has to run.
class BuySeedsPopupMobile {
public:
    BuySeedsPopupMobile() = delete;

    // Both records have product names as keys. A product without an entry in `secondsLeft` is on sale without a time limit.
    static void setStock(const rt::Value& gold, const rt::Value& secondsLeft);
    static int bonusOf(const std::string& product);        // extra gold; 0: not on sale
    static double secondsLeft(const std::string& product); // infinite: no time limit; 0: not on sale
    static double secondsLeft();                           // for the sale that lasts longest

private:
    struct Sale {
        int gold;
        double end; // on the device's clock, because the server may adjust the game's clock at any time
    };
    static inline std::map<std::string, Sale> sales_;
};

} // namespace hollyfen
