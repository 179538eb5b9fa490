#pragma once

namespace hollyfen {

// The subscription has no window of its own and nothing opens one: it is sold in the shop.
struct SubscriptionPopUp {
    static constexpr bool isShown = false;
    static void hideIfAny() {}
};

} // namespace hollyfen
