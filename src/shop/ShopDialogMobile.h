#pragma once

#include "runtime/data/Value.h"

#include <memory>
#include <string>
#include <vector>

namespace hollyfen {

class Booster;

// The shop's current sale as announced by the save server. Each entry is a record with booster_id, type, new_price, discount, id_
// and date_to. The server sends date_to as the number of seconds left; the stored entry has the end time on the device's clock
// instead.
class ShopDialogMobile {
public:
    ShopDialogMobile() = delete;

    static rt::Value stock(); // all entries, sorted by type and then by price, both descending
    static void setStock(const rt::Value& list);
    static rt::Value entryFor(const std::string& id); // the item's last entry; absent: not on sale
    static int tryGetStockPriceFor(const std::string& id, int price);
    static std::vector<std::shared_ptr<Booster>> itemsOnSale(); // only items that the player has unlocked and can use
    static bool isStockItemsAvailable() { return !itemsOnSale().empty(); }
};

} // namespace hollyfen
