#pragma once

#include <string>

namespace hollyfen {

// A friend as the lists show them. Not built yet.
struct FriendData {
    std::string network_id = "-1";
    int currentLevelScore = 0; // on the level that is being shown
};

} // namespace hollyfen
