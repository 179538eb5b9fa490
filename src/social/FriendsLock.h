#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <utility>
#include <vector>

namespace hollyfen {

// Remembers which requests the player has already sent to which friends, so that no friend gets the same request twice.
class FriendsLock {
public:
    static FriendsLock& instance();

    // Adds the requests that the player has already sent to friends, according to the game server. `list`: records with
    // `friend_id` and `request_id` (the kind of request).
    void setList(const rt::Value& list);
    bool isLocked(const std::string& friendId, int requestType) const;
    void removeAllLocks() { sentRequests_.clear(); }
    void addToLock(const std::string& friendId, int requestType);
    void removeLock(const std::string& friendId, int requestType);

private:
    std::vector<std::pair<std::string, int>> sentRequests_;
};

} // namespace hollyfen
