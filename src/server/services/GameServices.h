#pragma once

#include <string>

namespace hollyfen {

// The player's account at the game services. Not built yet.
class GameServices {
public:
    bool authenticated = false;
    std::string gs_uid, gsName = "LOC";
    void unlockAchievement(int) {} // of a location
};

} // namespace hollyfen
