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

    // Returns the sales, sorted by type and then by price, both descending. Each sale is a record with the members `booster_id`,
    // `type`, `new_price`, `discount` (in percent), `date_to` (see rt::wallClock()) and `id_`.
    static rt::Value sales();
    // Replaces all sales with the list from the server, in which `date_to` is the number of seconds until the sale ends.
    static void setSales(const rt::Value& list);
    // Returns the item's sale, or an absent value if the item is not on sale. If there are several sales, returns the last one in
    // `sales()`.
    static rt::Value saleOf(const std::string& id);
    // Returns the sale price of an item, or `price` if the item is not on sale.
    static int tryGetStockPriceFor(const std::string& id, int price);
    // Returns the items on sale that the player has unlocked. Leaves out amulets and subscriptions that the player already has.
    static std::vector<std::shared_ptr<Booster>> itemsOnSale();
    static bool isStockItemsAvailable() { return !itemsOnSale().empty(); }
};

} // namespace hollyfen
