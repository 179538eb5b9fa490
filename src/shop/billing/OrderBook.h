#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// This device's list of purchases for real money. It is stored separately from the saves, because a server or another device may
// replace a save. These functions only change the list in memory. The caller writes it to disk together with related changes.
class OrderBook {
public:
    // The account that pays for an order. For a guest, `owner` is the player's id at the device's game service. If a guest has no
    // such id, `owner` is empty and matches anyone who plays as a guest on this device.
    struct Buyer {
        std::string network, owner;
        static Buyer present();
        bool isPresent() const;
        bool operator==(const Buyer&) const = default;
    };

    OrderBook() = delete;

    // Adds an entry for the current player and returns the entry that it replaces. One entry per product is enough to find the
    // buyer of an order that arrives late, because the store allows only one unfinished order per product.
    static rt::Value begin(const std::string& productId, int gold);
    // Undoes `begin`, if the game could not send the order to the store. `replaced`: the entry that `begin` has returned.
    static void takeBack(const std::string& productId, const rt::Value& replaced);
    // Must be called when the store reports that the order was not paid.
    static void decline(const std::string& productId, const rt::Value& replaced);
    // the buyer of the last order; the current player if there is no entry
    static Buyer buyerOf(const std::string& productId);
    // Returns a record with the amount of `gold` that the buyer was shown. Entries of older versions contain only the `bonus`.
    // Empty if there is no entry.
    static rt::Value promiseOf(const std::string& productId);

    // Assigns all open orders of `from` to `to`, because the player continues with another account.
    static void handOver(const Buyer& from, const Buyer& to);

    // Returns false while another program locks the saved list. No order may be credited then. Otherwise the new gold would be
    // lost when the saved data can be read again, but the order might stay marked as credited.
    static bool isRead();
    static bool isCredited(const std::string& orderId);
    static void markCredited(const std::string& orderId, const std::string& productId);
};

} // namespace hollyfen
