#pragma once

#include "base/OwnedCall.h"
#include "shop/billing/OrderBook.h"

namespace hollyfen {

// An order as the store reports it once it is paid.
struct PaidOrder {
    std::string id, productId;
    std::string receipt; // worth money: never logged
};

// Asks our server whether a receipt is good. It goes round the queue of commands, which drops what waits in it.
class Verification {
public:
    Verification() = delete;

    static bool isPossible(); // there is an address, and no one can listen on the way to it
    static void ask(const PaidOrder& order, const OrderBook::Buyer& buyer, OwnedCall<bool> confirmed);
};

} // namespace hollyfen
