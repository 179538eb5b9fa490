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

    void setList(const rt::Value& list); // adds the records {friend_id, request_id} from the game server
    bool isLocked(const std::string& friendId, int requestType) const;
    void forget() { locks_.clear(); }
    void addToLock(const std::string& friendId, int requestType);
    void removeFromLock(const std::string& friendId, int requestType);

private:
    std::vector<std::pair<std::string, int>> locks_;
};

} // namespace hollyfen
