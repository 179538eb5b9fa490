#pragma once

#include "base/OwnedCallback.h"
#include "shop/billing/OrderBook.h"

namespace hollyfen {

// An order that the store has reported. The payment is certain only after our server has confirmed the order.
struct PaidOrder {
    std::string id, productId;
    std::string receipt; // proves the payment, so it must never be logged
};

// Asks our server whether an order is paid. Does not use the queue of commands to the game server, because waiting commands can
// be dropped.
class PaymentVerification {
public:
    PaymentVerification() = delete;

    // Returns true if the server's address is known, and the connection is encrypted or does not leave this device.
    static bool isPossible();
    // Calls `onAnswer` with true if the server has confirmed the order. False can also mean that the server has not responded.
    static void askServer(const PaidOrder& order, const OrderBook::Buyer& buyer, OwnedCallback<bool> onAnswer);
};

} // namespace hollyfen
