#pragma once

#include <string>

namespace hollyfen {

// The price of a product at the store, in the player's currency.
struct StorePrice {
    double amount = 0;
    std::string text; // as formatted by the store: "$0.99", "0,99 €"

    std::string textFor(double other) const; // returns another amount in the same format
};

} // namespace hollyfen
