#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>
#include <vector>

namespace hollyfen {

// A request that was already made between the player and a friend. `requestId` is the kind of request.
struct LockItem {
    std::string friendId, userId;
    int requestId = -1;
};

class UserLock {
public:
    static UserLock& instance();
    void setList(const rt::Value& entries); // adds to the known requests
    void forget() { items_.clear(); }
    bool isLocked(std::string_view userId, int requestId) const;

private:
    UserLock() = default;
    std::vector<LockItem> items_;
};

} // namespace hollyfen
