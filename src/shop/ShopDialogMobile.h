#pragma once

#include "runtime/data/Value.h"

#include <memory>
#include <string>
#include <vector>

namespace hollyfen {

class Booster;

// Stores the shop's current sales, which the save server announces. This class is not a window, in spite of its name. There is
// one entry for each item on sale: a record with the members `booster_id`, `type`, `new_price`, `discount` (in percent),
// `date_to` and `id_`. In the server's response, `date_to` is the number of seconds until the sale ends. In the stored entry,
// `date_to` is the time when the sale ends, see rt::wallClock().
class ShopDialogMobile {
public:
    ShopDialogMobile() = delete;

    static rt::Value stock();                    // returns all entries, sorted by type and then by price, both descending
    static void setStock(const rt::Value& list); // replaces all entries with the list from the server
    // Returns the entry for an item, or an absent value if the item is not on sale. If there are several entries for the item,
    // returns the last one.
    static rt::Value entryFor(const std::string& id);
    // Returns the sale price of an item, or `price` if the item is not on sale.
    static int tryGetStockPriceFor(const std::string& id, int price);
    // Returns the items on sale that the player has unlocked. Leaves out amulets and subscriptions that the player already has.
    static std::vector<std::shared_ptr<Booster>> itemsOnSale();
    static bool isStockItemsAvailable() { return !itemsOnSale().empty(); }
};

} // namespace hollyfen
