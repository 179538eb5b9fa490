#pragma once

#include "base/OwnedCall.h"
#include "shop/billing/OrderBook.h"

namespace hollyfen {

// An order that the store reports as paid.
struct PaidOrder {
    std::string id, productId;
    std::string receipt; // must never be logged: it can be exchanged for gold
};

// Asks our server whether a receipt is valid. The request is sent directly instead of through the queue of server commands,
// because commands that wait in this queue can be dropped.
class Verification {
public:
    Verification() = delete;

    static bool isPossible(); // true if the server's address is known and the connection is encrypted or local
    static void ask(const PaidOrder& order, const OrderBook::Buyer& buyer, OwnedCall<bool> confirmed);
};

} // namespace hollyfen
