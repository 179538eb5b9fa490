#pragma once

#include "runtime/data/Value.h"
#include "social/SocApiUser.h"

namespace hollyfen {

// Filters and sorts friends for the dialogs, and stores what the game server reports about friends.
class FriendsHelper {
public:
    static SocApiUsers getNotLocked(const SocApiUsers& friends, int requestType);
    static void sortByOnline(SocApiUsers& friends); // moves the friends who are online to the front
    static SocApiUsers getJammedFriends(const SocApiUsers& friends);
    // Returns the friends whom the player can ask for extra moves. The friend who is most likely to help comes first.
    static SocApiUsers getListFor3MovesRequests();
    // Returns the key of a random message to a friend. The player asks this friend for help, or helps them.
    static std::string randomMessageKey();

    // The next three functions store what the game server reports about friends who play the game. Reports about anybody else are
    // logged and ignored.
    static void setVipForAppFriendsBy(const rt::Value& records);
    static void setCollectedForAppFriendsBy(const rt::Value& ids);
    static void setLevelDataForAppFriendsBy(const rt::Value& records);
};

} // namespace hollyfen
