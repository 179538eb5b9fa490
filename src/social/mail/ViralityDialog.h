#pragma once

namespace hollyfen {

// A placeholder for the window with a `ViralAction` task. The game has no such window.
struct ViralityDialog {
    static constexpr bool isOpen() { return false; }
};

} // namespace hollyfen
