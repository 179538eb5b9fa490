#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>
#include <vector>

namespace hollyfen {

// A message that the player has received from a friend. Because of this message, the player cannot ask the friend for a life.
struct LockItem {
    // The names are from the sender's point of view: `userId` is the id of the friend who has sent the message, and `friendId` is
    // the player's own id.
    std::string friendId, userId;
    int requestId = -1; // kind of the message, for example Connection::FRIEND_REQUEST_SEND_LIFE
};

// Remembers which friends have sent the player a life, or have thanked for one. The player cannot ask these friends for a life.
class UserLock {
public:
    static UserLock& instance();
    void setList(const rt::Value& entries); // adds entries; the old entries are kept
    void unlockAllFriends() { friendRequests_.clear(); }
    bool isLocked(std::string_view userId, int requestId) const;

private:
    UserLock() = default;
    std::vector<LockItem> friendRequests_;
};

} // namespace hollyfen
