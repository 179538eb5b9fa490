#pragma once

#include "runtime/data/Value.h"
#include "toolkit/windows/UnbuiltDialog.h"

#include <string>

namespace hollyfen {

// Not built yet.
class ShopDialogMobile : public UnbuiltDialog<ShopDialogMobile> {
public:
    static inline bool ShopDialogMobileShow = false;
    static inline rt::Value stock = rt::Value::list(); // sale entries: booster_id, type, new_price, discount, date_to, id_
    static int tryGetStockPriceFor(const std::string&, int price) { return price; }
    static bool isStockItemsAvailable() { return false; }
};

} // namespace hollyfen
