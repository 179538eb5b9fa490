#pragma once

namespace hollyfen {

// A placeholder for the window that would show a `ViralAction` task. The game has no such window, because the game server never
// sends such a task.
struct ViralityDialog {
    static constexpr bool isOpen() { return false; }
};

} // namespace hollyfen
