#include "shop/billing/StorePrice.h"

#include <fmt/format.h>

namespace hollyfen {

// Returns an amount of money in the same format as the store's price `text`. Used to show the old price of a pack in a sale.
// Example: if `text` is "0,99 €" and `otherAmount` is 1.5, the result is "1,50 €".
std::string StorePrice::formatAmount(double otherAmount) const {
    constexpr const char* digits = "0123456789";

    // Find the number in the store's price. It reaches from the first digit to the last digit.
    const std::size_t firstDigit = text.find_first_of(digits), lastDigit = text.find_last_of(digits);
    if (firstDigit == text.npos) return fmt::format("{:.2f}", otherAmount); // there is no number, so use a simple format

    // Find out whether the number has cents. It then has a point or a comma before its last two digits.
    const char separator = lastDigit >= firstDigit + 3 ? text[lastDigit - 2] : ' ';
    const bool hasCents = separator == '.' || separator == ',';

    // Write the new amount in the same way. fmt::format() always writes a point, so replace it.
    std::string number = fmt::format("{:.{}f}", otherAmount, hasCents ? 2 : 0);
    if (hasCents) number[number.size() - 3] = separator;

    // Put the new number in the place of the old one. This keeps the currency sign.
    return text.substr(0, firstDigit) + number + text.substr(lastDigit + 1);
}

} // namespace hollyfen
