#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <utility>
#include <vector>

namespace hollyfen {

// To which friends the player has already sent which kind of request, so that nobody is asked twice.
class FriendsLock {
public:
    static FriendsLock& instance();

    void setList(const rt::Value& list); // the server's records {friend_id, request_id}; adds them
    bool isLocked(const std::string& friendId, int requestType) const;
    void forget() { locks_.clear(); }
    void addToLock(const std::string& friendId, int requestType);
    void removeFromLock(const std::string& friendId, int requestType);

private:
    std::vector<std::pair<std::string, int>> locks_;
};

} // namespace hollyfen
