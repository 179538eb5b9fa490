#pragma once

#include "level/LevelState.h"

#include <functional>
#include <optional>
#include <vector>

namespace hollyfen {

// Tracks which bugs are climbing or attacking, so that the turn can wait for these bugs.
class BugBallActionManager : public LevelPart {
public:
    static BugBallActionManager& instance() { return levelPart<BugBallActionManager>(); }

    void cleanMemoryAboutMove(); // forgets the previous turn; must be called before the bugs begin to act
    void startActionBug(const rt::OwnerRef& bug);
    void endActionBug(const rt::OwnerRef& bug);
    bool anyBugInProcessMove() const { return actingBugs_ && !actingBugs_->empty(); }
    bool anyBugWasMoved() const { return actingBugs_.has_value(); }

    std::function<void()> afterMoveCallback; // called once, when no bug is climbing or attacking any more

private:
    std::optional<std::vector<rt::OwnerRef>> actingBugs_; // no value: no bug has acted in this turn
};

} // namespace hollyfen
