#pragma once

#include "base/OwnedCall.h"

#include <string>

namespace hollyfen {

// The player's account at the game services. Not built yet.
class GameServices {
public:
    bool authenticated = false;
    std::string gs_uid, gsName = "LOC";
    void init(OwnedCall<> = {}) {} // signs in
    void showAchievements() {}
    void giftsShowInbox() {}
    void questsShow() {}
    void unlockAchievement(int) {} // of a location
};

} // namespace hollyfen
