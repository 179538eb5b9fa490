#include "shop/billing/StorePrice.h"

#include <fmt/format.h>

namespace hollyfen {

// Example: if `text` is "0,99 €" and `otherAmount` is 1.5, the result is "1,50 €".
std::string StorePrice::formatAmount(double otherAmount) const {
    constexpr const char* digits = "0123456789";
    const std::size_t firstDigit = text.find_first_of(digits), lastDigit = text.find_last_of(digits);
    if (firstDigit == text.npos) return fmt::format("{:.2f}", otherAmount);
    // A price with cents has a point or a comma before its last two digits.
    const char separator = lastDigit >= firstDigit + 3 ? text[lastDigit - 2] : ' ';
    const bool hasCents = separator == '.' || separator == ',';
    std::string number = fmt::format("{:.{}f}", otherAmount, hasCents ? 2 : 0);
    if (hasCents) number[number.size() - 3] = separator;
    return text.substr(0, firstDigit) + number + text.substr(lastDigit + 1);
}

} // namespace hollyfen
