#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// The orders that players on this device have placed at the app store. Stored outside the saves, because a server's copy can
// replace a save.
class OrderBook {
public:
    // The account that receives the product of an order.
    struct Buyer {
        // - `socialNetwork`: code of the social network, or "no" for a guest
        // - `accountId`: id of the player's account at this social network. For a guest, this is the id of the account with
        //   which the player has signed in to the device's game services (achievements and leaderboards).
        std::string socialNetwork, accountId;
        static Buyer current();
        // Returns true if the buyer is the current player. If `accountId` is empty, only `socialNetwork` is compared.
        bool isCurrentPlayer() const;
        bool operator==(const Buyer&) const = default;
    };

    OrderBook() = delete;

    // The entry of a new order. The order book has only one entry for each product, so the new entry replaces an earlier entry.
    struct Entry {
        std::string productId;
        rt::Value previousEntry; // absent: there was none

        // Must be called if the order could not be sent to the store. Restores the previous entry.
        void remove() const;
        // Must be called if the store reports that the order was cancelled or has failed. Also restores the previous order's
        // entry, unless that order is finished.
        void markDeclined() const;
    };
    // Must be called before an order is sent to the store. Stores the current player as the product's buyer.
    static Entry addEntry(const std::string& productId, int gold);
    // Returns the last player who has ordered this product and has not received it yet. If there is no such player, returns the
    // current player.
    static Buyer buyerOf(const std::string& productId);
    // Returns a record for Connection::deliverProduct(). It contains the product's name and, if the product was ordered on this
    // device, the amount of gold that the shop promised.
    static rt::Value deliveryOf(const std::string& productId);

    // Must be called when a player's progress is transferred from `from` to `to`, for example from a guest to an account. Makes
    // `to` the buyer of all uncredited orders of `from`.
    static void reassignOrders(const Buyer& from, const Buyer& to);

    // Returns false while another program locks the saved data. During this time, do not credit orders, because the gold cannot
    // be saved.
    static bool isStorageAvailable();
    static bool isCredited(const std::string& orderId);
    // Marks the order as credited. The caller must save this change and the credited product in one step.
    static void markCredited(const std::string& orderId, const std::string& productId);
};

} // namespace hollyfen
