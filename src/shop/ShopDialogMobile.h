#pragma once

#include "runtime/data/Value.h"

#include <memory>
#include <string>
#include <vector>

namespace hollyfen {

class Booster;

// Stores the shop's current sales. This class is not a window, in spite of its name.
class ShopDialogMobile {
public:
    ShopDialogMobile() = delete;

    // Returns the sales as sorted records {booster_id, type, new_price, discount, date_to, id_}.
    // `discount` is in percent; for `date_to`, see rt::wallClock().
    static rt::Value stock();
    // In the server's list, `date_to` is the number of seconds until the sale ends.
    static void setStock(const rt::Value& list);
    // Returns the item's sale, or an absent value if there is none.
    static rt::Value entryFor(const std::string& id);
    // Returns the sale price of an item, or `price` if the item is not on sale.
    static int tryGetStockPriceFor(const std::string& id, int price);
    // Returns unlocked items on sale, without amulets and subscriptions that the player already has.
    static std::vector<std::shared_ptr<Booster>> itemsOnSale();
    static bool isStockItemsAvailable() { return !itemsOnSale().empty(); }
};

} // namespace hollyfen
