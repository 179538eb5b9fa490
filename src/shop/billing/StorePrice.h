#pragma once

#include <string>

namespace hollyfen {

// What the store asks for a product, in the player's currency.
struct StorePrice {
    double amount = 0;
    std::string text; // as the store writes it: "$0.99", "0,99 €"

    std::string textFor(double other) const; // another amount, written in the same way
};

} // namespace hollyfen
