#pragma once

namespace hollyfen {

// What is new in a version. There is no such text, so it has no window and nothing opens one.
struct UpdateDialogMobile {
    static constexpr bool hasInstance() { return false; }
    static void hideForced() {}
};

} // namespace hollyfen
