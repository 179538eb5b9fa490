#pragma once

#include <functional>

namespace hollyfen {

// Knows which bugs are moving. Not built yet.
class BugBallActionManager {
public:
    static BugBallActionManager& inst() {
        static BugBallActionManager manager;
        return manager;
    }
    std::function<void()> afterMoveCallback; // once, when the last one has finished
    void cleanMemoryAboutMove() { afterMoveCallback = nullptr; }
    bool anyBugInProcessMove() const { return false; }
    bool anyBugWasMoved() const { return false; }
};

} // namespace hollyfen
