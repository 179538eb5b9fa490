#pragma once

#include "runtime/data/Value.h"

#include <memory>
#include <string>
#include <vector>

namespace hollyfen {

class Booster;

// The sale in the shop, as the save server has announced it. An entry has booster_id, type, new_price, discount, id_, and
// date_to: the seconds that are left of it, of which its end by the device's clock is kept.
class ShopDialogMobile {
public:
    ShopDialogMobile() = delete;

    static rt::Value stock(); // by type, then by price, both descending
    static void setStock(const rt::Value& list);
    static rt::Value entryFor(const std::string& id); // the last one of that item, or absent
    static int tryGetStockPriceFor(const std::string& id, int price);
    static std::vector<std::shared_ptr<Booster>> itemsOnSale(); // those that the player has unlocked and can use
    static bool isStockItemsAvailable() { return !itemsOnSale().empty(); }
};

} // namespace hollyfen
