#pragma once

namespace hollyfen {

// A placeholder for a window about new features. The game has no such window.
struct UpdateDialogMobile {
    static constexpr bool hasInstance() { return false; }
    static void hideForced() {}
};

} // namespace hollyfen
