#pragma once

#include "runtime/data/Value.h"
#include "social/SocApiUser.h"

namespace hollyfen {

// Choices among the friends for the dialogs, and what the game server tells about them.
class FriendsHelper {
public:
    static SocApiUsers getNotLocked(const SocApiUsers& friends, int requestType);
    static void sortByOnline(SocApiUsers& friends); // who is online comes first
    static SocApiUsers getJammedFriends(const SocApiUsers& friends);
    static SocApiUsers getListFor3MovesRequests(); // the most promising first

    // Of friends who play the game; others are reported and left out.
    static void setVipForAppFriendsBy(const rt::Value& records);
    static void setCollectedForAppFriendsBy(const rt::Value& ids);
    static void setLevelDataForAppFriendsBy(const rt::Value& records);
};

} // namespace hollyfen
