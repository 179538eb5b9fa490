#include "shop/billing/StorePrice.h"

#include <fmt/format.h>

namespace hollyfen {

std::string StorePrice::formatAmount(double other) const {
    constexpr const char* digits = "0123456789";
    const std::size_t first = text.find_first_of(digits), last = text.find_last_of(digits);
    if (first == text.npos) return fmt::format("{:.2f}", other);
    const char mark = last >= first + 3 ? text[last - 2] : ' ';
    const bool cents = mark == '.' || mark == ',';
    std::string number = fmt::format("{:.{}f}", other, cents ? 2 : 0);
    if (cents) number[number.size() - 3] = mark;
    return text.substr(0, first) + number + text.substr(last + 1);
}

} // namespace hollyfen
