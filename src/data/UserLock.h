#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>
#include <vector>

namespace hollyfen {

// A message that a friend has already sent to the player. `userId` is the id of this friend, and `friendId` is the player's own
// id. `requestId` is the kind of the message, for example Connection::FRIEND_REQUEST_SEND_LIFE if the friend has sent a life.
struct LockItem {
    std::string friendId, userId;
    int requestId = -1;
};

// Remembers which friends have already sent the player a life, or have thanked the player for a life. When the player asks
// friends for a life, the game leaves these friends out.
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
