#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// The list of all orders that players on this device have placed at the app store. The list is stored separately from the saves,
// because a save can be replaced with a copy from a server. The functions only change the list in memory. So the caller can write
// these changes to disk in one step with related changes to a save.
class OrderBook {
public:
    // The account that receives the product of an order. `network` is the code of the social network, or "no" for a guest.
    // `owner` is the id of the account. For a guest, `owner` is the player's id at the device's game services. If the id is
    // unknown, `owner` is empty, and everyone who plays on this device with the same `network` counts as the buyer.
    struct Buyer {
        std::string network, owner;
        static Buyer present(); // returns the current player
        bool isPresent() const; // returns true if the buyer is the current player
        bool operator==(const Buyer&) const = default;
    };

    OrderBook() = delete;

    // Must be called before an order is sent to the store. Replaces the product's entry in the list with a new entry, in which
    // the current player is the buyer. Returns the previous entry, or an absent value if there was none. One entry per product is
    // enough, because the store allows only one unfinished order per product.
    static rt::Value begin(const std::string& productId, int gold);
    // Must be called if the order could not be sent to the store. Restores `replaced`, the entry that `begin` has returned.
    static void takeBack(const std::string& productId, const rt::Value& replaced);
    // Must be called if the store reports that the order was cancelled or has failed. `replaced` is the entry that `begin` has
    // returned.
    static void decline(const std::string& productId, const rt::Value& replaced);
    // Returns the buyer of the last order for this product that is not credited yet. If the list has no such order, returns the
    // current player.
    static Buyer buyerOf(const std::string& productId);
    // Returns a record with the member `gold`: the amount of gold that the buyer was shown. If the order was made with an older
    // version of the game, the record has the member `bonus` instead: the extra gold of a sale. Returns an empty record if the
    // list has no entry for the product.
    static rt::Value promiseOf(const std::string& productId);

    // Must be called when the progress of the account `from` continues under the account `to`. All orders of `from` that are not
    // credited yet then belong to `to`.
    static void handOver(const Buyer& from, const Buyer& to);

    // Returns true if the saved list was loaded. Returns false while the saved data cannot be read, usually because another
    // program has locked it. The player then has only a temporary save, which is replaced when the saved data can be read again.
    // So the game must not credit an order: the new gold would be lost, but the order could stay marked as credited.
    static bool isRead();
    static bool isCredited(const std::string& orderId);
    static void markCredited(const std::string& orderId, const std::string& productId);
};

} // namespace hollyfen
