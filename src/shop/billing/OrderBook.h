#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// The orders at the app store, stored outside the saves: the server may replace a save.
class OrderBook {
public:
    // The account that receives the product of an order.
    struct Buyer {
        // `network`: "no" for a guest. `owner`: id of the account or of the guest
        std::string network, owner;
        static Buyer present(); // returns the current player
        // Returns true if the buyer is the current player. If `owner` is empty, only `network` is compared.
        bool isPresent() const;
        bool operator==(const Buyer&) const = default;
    };

    OrderBook() = delete;

    // Stores the buyer. Must be called before the order is sent to the store.
    static rt::Value begin(const std::string& productId, int gold);
    // Must be called if the order could not be sent. `replaced`: the result of begin()
    static void takeBack(const std::string& productId, const rt::Value& replaced);
    // Must be called if the order was cancelled or has failed. `replaced`: the result of begin()
    static void decline(const std::string& productId, const rt::Value& replaced);
    // Returns the buyer of the last uncredited order, or else the current player.
    static Buyer buyerOf(const std::string& productId);
    // Returns a record {gold} with the promised amount. Empty: there is no order
    static rt::Value promiseOf(const std::string& productId);

    // Must be called when the account `to` takes over the progress of `from`.
    static void reassignOrders(const Buyer& from, const Buyer& to);

    // Returns false while another program locks the saved data. Do not credit orders then.
    static bool isRead();
    static bool isCredited(const std::string& orderId);
    // Marks the order as credited. The caller must save this change and the credited product in one step.
    static void markCredited(const std::string& orderId, const std::string& productId);
};

} // namespace hollyfen
