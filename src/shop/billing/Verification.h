#pragma once

#include "base/OwnedCall.h"
#include "shop/billing/OrderBook.h"

namespace hollyfen {

// An order that the store has reported. The payment is certain only after our server has confirmed the order.
struct PaidOrder {
    std::string id, productId;
    std::string receipt; // proves the payment, so it must never be logged
};

// Asks our server whether an order is paid. The request does not use the queue of commands to the game server, because waiting
// commands can be dropped from that queue.
class Verification {
public:
    Verification() = delete;

    // Returns true if the server's address is known, and the connection is encrypted or does not leave this device.
    static bool isPossible();
    // Calls `confirmed` with true if the server has confirmed the order. False means that the server has rejected the order or
    // has not responded, or that isPossible() is false.
    static void ask(const PaidOrder& order, const OrderBook::Buyer& buyer, OwnedCall<bool> confirmed);
};

} // namespace hollyfen
