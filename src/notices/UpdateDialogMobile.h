#pragma once

namespace hollyfen {

// A window that tells what is new in this version. The game has no texts for it, so the window never opens.
struct UpdateDialogMobile {
    static constexpr bool hasInstance() { return false; }
    static void hideForced() {}
};

} // namespace hollyfen
