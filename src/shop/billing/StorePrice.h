#pragma once

#include <string>

namespace hollyfen {

// The price of a product at the store, in the player's currency.
struct StorePrice {
    double amount = 0;
    std::string text; // the price as the store writes it, for example "$0.99" or "0,99 €"

    std::string formatAmount(double otherAmount) const; // returns `otherAmount` in the same format as `text`
};

} // namespace hollyfen
