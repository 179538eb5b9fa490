#include "data/UserLock.h"

#include <algorithm>

namespace hollyfen {

UserLock& UserLock::instance() {
    static UserLock locks;
    return locks;
}

void UserLock::setList(const rt::Value& entries) {
    for (const rt::Value& entry : entries.items())
        friendRequests_.push_back({entry["friend_id"].text(), entry["user_id"].text(), entry["request_id"].integer(-1)});
}

bool UserLock::isLocked(std::string_view userId, int requestId) const {
    return std::ranges::any_of(friendRequests_,
                               [=](const LockItem& item) { return item.userId == userId && item.requestId == requestId; });
}

} // namespace hollyfen
