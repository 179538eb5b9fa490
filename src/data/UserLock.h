#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>
#include <vector>

namespace hollyfen {

// Something that the friend `userId` has already sent to the player. `requestId` is the kind of message, for example
// Connection::FRIEND_REQUEST_SEND_LIFE if the friend has sent a life.
struct LockItem {
    std::string friendId, userId;
    int requestId = -1;
};

// Remembers which friends have already sent the player a life or thanks for a life. The game does not suggest asking these
// friends for a life.
class UserLock {
public:
    static UserLock& instance();
    void setList(const rt::Value& entries); // adds entries; the old entries are kept
    void forget() { items_.clear(); }
    bool isLocked(std::string_view userId, int requestId) const;

private:
    UserLock() = default;
    std::vector<LockItem> items_;
};

} // namespace hollyfen
