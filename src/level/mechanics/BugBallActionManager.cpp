#include "level/mechanics/BugBallActionManager.h"

#include "base/log/Log.h"

#include <algorithm>
#include <utility>

namespace hollyfen {

void BugBallActionManager::cleanMemoryAboutMove() {
    actingBugs_.reset();
    afterMoveCallback = nullptr;
}

void BugBallActionManager::startActionBug(const rt::OwnerRef& bug) {
    if (!actingBugs_) actingBugs_.emplace();
    const bool isActing = std::ranges::find(*actingBugs_, bug) != actingBugs_->end();
    if (isActing) return Log::e("startActionBug ERROR");
    actingBugs_->push_back(bug);
}

void BugBallActionManager::endActionBug(const rt::OwnerRef& bug) {
    if (!actingBugs_) return Log::e("endActionBug ERROR");
    std::erase(*actingBugs_, bug);
    const bool haveAllBugsFinished = actingBugs_->empty();
    if (haveAllBugsFinished && afterMoveCallback) std::exchange(afterMoveCallback, nullptr)();
}

} // namespace hollyfen
