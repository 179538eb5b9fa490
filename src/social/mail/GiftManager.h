#pragma once

#include "runtime/data/Value.h"

#include <functional>

namespace hollyfen {

// Not built yet.
class GiftManager {
public:
    static GiftManager& instance() {
        static GiftManager manager;
        return manager;
    }
    rt::Value gift_to_buy; // chosen in the shop
    void setData(const rt::Value&) {}
    void openGift(const rt::Value&, std::function<void()>) {}
};

} // namespace hollyfen
