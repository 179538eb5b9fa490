#pragma once

namespace hollyfen {

// Which friends were asked on which level today. Not built yet.
class AskFriendsManager {
public:
    static void init() {}
    static void resetAskedFriendOnLevel(int) {} // on a lost level a friend may be asked again
};

} // namespace hollyfen
