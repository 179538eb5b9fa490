#pragma once

#include "runtime/data/Value.h"

#include <functional>
#include <string>

namespace hollyfen {

// The store where gold is bought for real money. Not built yet.
class InAppPurchaseManger {
public:
    static inline bool gotProductsFromStore = false;
    static void init() {}
    static void getProducts() {}
    static void restoreTransactions() {}
    static void buy(const rt::Value&, std::function<void(const std::string&)>, std::function<void(const std::string&)> failed) {
        if (failed) failed("not supported");
    }
};

} // namespace hollyfen
