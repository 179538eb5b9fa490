#pragma once

#include "level/LevelState.h"

#include <functional>
#include <optional>
#include <vector>

namespace hollyfen {

// Knows which bugs are climbing or attacking, so that the turn can wait for them. A bug may be gone when its end is told.
class BugBallActionManager : public LevelPart {
public:
    static BugBallActionManager& inst() { return ofLevel<BugBallActionManager>(); }

    void cleanMemoryAboutMove(); // before the bugs get their turn
    void startActionBug(const rt::OwnerRef& bug);
    void endActionBug(const rt::OwnerRef& bug);
    bool anyBugInProcessMove() const { return acting_ && !acting_->empty(); }
    bool anyBugWasMoved() const { return acting_.has_value(); }

    std::function<void()> afterMoveCallback; // once, when the last one has finished

private:
    std::optional<std::vector<rt::OwnerRef>> acting_; // none until a bug of this turn acts
};

} // namespace hollyfen
