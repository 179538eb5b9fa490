#include "level/mechanics/BugBallActionManager.h"

#include "base/log/Log.h"

#include <algorithm>
#include <utility>

namespace hollyfen {

void BugBallActionManager::cleanMemoryAboutMove() {
    acting_.reset();
    afterMoveCallback = nullptr;
}

void BugBallActionManager::startActionBug(const rt::OwnerRef& bug) {
    if (!acting_) acting_.emplace();
    if (std::ranges::find(*acting_, bug) != acting_->end()) return Log::e("startActionBug ERROR");
    acting_->push_back(bug);
}

void BugBallActionManager::endActionBug(const rt::OwnerRef& bug) {
    if (!acting_) return Log::e("endActionBug ERROR");
    std::erase(*acting_, bug);
    if (acting_->empty() && afterMoveCallback) std::exchange(afterMoveCallback, nullptr)();
}

} // namespace hollyfen
