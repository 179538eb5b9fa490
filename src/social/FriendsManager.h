#pragma once

#include "social/SocApiUser.h"

#include <string>
#include <unordered_map>

namespace hollyfen {

// The player and the friends on the current social network: all friends, those who play the game, and those who do not.
class FriendsManager {
public:
    using Hash = std::unordered_map<std::string, SocApiUserPtr>; // the key is the person's id on the social network

    static FriendsManager& instance();

    SocApiUserPtr playerProfile; // the player's profile; null until the social network has sent the profile
    // Removes the player and all friends. Keeps the game server's data about friends who play, in case they are added again.
    void reset();
    void addAppFriend(const SocApiUserPtr& user);
    // Adds a friend. `isApp`: true if the friend plays the game. If the friend was added before, the old record is kept.
    void addFriend(const SocApiUserPtr& user, bool isApp = false);

    // In each list, the friends are in the order in which they were added.
    const SocApiUsers& allFriends() const { return allFriends_.list; }
    const SocApiUsers& appFriends() const { return appFriends_.list; }
    const SocApiUsers& notInAppFriends() const { return notInAppFriends_.list; }
    const Hash& allFriendsHash() const { return allFriends_.usersById; }
    const Hash& appFriendsHash() const { return appFriends_.usersById; }
    const Hash& notInAppFriendsHash() const { return notInAppFriends_.usersById; }
    std::string appFriendIds() const; // ids of the friends who play the game, separated by commas

private:
    struct Collection {
        SocApiUsers list;
        Hash usersById;
        void add(const SocApiUserPtr& user);
        void remove(const std::string& id);
    };
    Collection allFriends_, appFriends_, notInAppFriends_;
    Hash lastProfiles_; // the most recently loaded profile of each friend who plays the game; reset() keeps these profiles
};

} // namespace hollyfen
