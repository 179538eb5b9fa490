#pragma once

namespace hollyfen {

// Which friends were asked on which level today. Not built yet.
class AskFriendsManager {
public:
    static void init() {}
};

} // namespace hollyfen
