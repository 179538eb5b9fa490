#pragma once

#include "base/OwnedCall.h"

#include <memory>

namespace hollyfen {

class Booster;

// A card of the shop. Not built yet.
class ShopItem {
public:
    static void setLastOrder(std::shared_ptr<Booster>, OwnedCall<>) {} // for which the gold did not suffice
};

} // namespace hollyfen
