#pragma once

namespace hollyfen {

// Placeholder for the window of a `ViralAction` task. The window does not exist, because the server never sends such a task.
struct ViralityDialog {
    static constexpr bool isOpen() { return false; }
};

} // namespace hollyfen
