#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// What this device knows of its orders. It lies outside the saves, which a server or another device may replace. Nothing here
// flushes: what an entry has to be written together with is the caller's to say.
class OrderBook {
public:
    // An account, so that two players of one network stay apart. A guest is known by that at the game services; without one, and
    // with an empty `owner`, he is whoever plays as the guest.
    struct Buyer {
        std::string network, owner;
        static Buyer present();
        bool isPresent() const;
        bool operator==(const Buyer&) const = default;
    };

    OrderBook() = delete;

    // The store holds one unfinished order for each product at most, so the product tells whose a late order is.
    static rt::Value begin(const std::string& productId, int gold);                // gives the entry that it replaces
    static void takeBack(const std::string& productId, const rt::Value& replaced); // the store was not asked
    static void decline(const std::string& productId, const rt::Value& replaced);  // the store says that nothing was paid
    static Buyer buyerOf(const std::string& productId);                            // the present player when it does not know
    static rt::Value promiseOf(const std::string& productId); // `gold`, or its `bonus` alone; empty when it does not know

    static void handOver(const Buyer& from, const Buyer& to); // what is still to come: he goes on as the other

    // Not while another program holds the saved copy. What is credited then goes when that copy counts again, and its mark stays.
    static bool isRead();
    static bool isCredited(const std::string& orderId);
    static void markCredited(const std::string& orderId, const std::string& productId);
};

} // namespace hollyfen
