#pragma once

#include "level/LevelState.h"

#include <functional>

namespace hollyfen {

// Knows which bugs are moving. Not built yet.
class BugBallActionManager : public LevelPart {
public:
    static BugBallActionManager& inst() { return ofLevel<BugBallActionManager>(); }
    std::function<void()> afterMoveCallback; // once, when the last one has finished
    void cleanMemoryAboutMove() { afterMoveCallback = nullptr; }
    bool anyBugInProcessMove() const { return false; }
    bool anyBugWasMoved() const { return false; }
};

} // namespace hollyfen
