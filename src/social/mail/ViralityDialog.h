#pragma once

namespace hollyfen {

// The task of `ViralAction` has no window, and nothing opens one: no such task ever arrives.
struct ViralityDialog {
    static constexpr bool isOpen() { return false; }
};

} // namespace hollyfen
