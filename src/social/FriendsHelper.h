#pragma once

#include "runtime/data/Value.h"
#include "social/SocApiUser.h"

namespace hollyfen {

// Filters and sorts friends for the dialogs, and stores what the game server reports about them.
class FriendsHelper {
public:
    static SocApiUsers getNotLocked(const SocApiUsers& friends, int requestType);
    static void sortByOnline(SocApiUsers& friends); // friends who are online come first
    static SocApiUsers getJammedFriends(const SocApiUsers& friends);
    static SocApiUsers getListFor3MovesRequests(); // friends to ask for extra moves, most promising first

    // These functions update friends who play the game. Other ids are logged and ignored.
    static void setVipForAppFriendsBy(const rt::Value& records);
    static void setCollectedForAppFriendsBy(const rt::Value& ids);
    static void setLevelDataForAppFriendsBy(const rt::Value& records);
};

} // namespace hollyfen
