#pragma once

#include "social/SocApiUser.h"

#include <string>
#include <unordered_map>

namespace hollyfen {

// The player and their friends on the current social network. Friends who play the game and friends who do not are also listed
// separately.
class FriendsManager {
public:
    using Hash = std::unordered_map<std::string, SocApiUserPtr>; // by network id

    static FriendsManager& instance();

    SocApiUserPtr me; // null until the network has reported the player
    // Forgets the player and all friends. What the game server has reported about a friend is restored if the friend is loaded
    // again, for example after an outage.
    void reset();
    void addAppFriend(const SocApiUserPtr& user);
    // Adds a friend. `isApp`: true if the friend plays the game. If the friend is already listed, the old record is kept. If
    // `isApp` is true, the old record is also removed from notInAppFriends().
    void addFriend(const SocApiUserPtr& user, bool isApp = false);

    // All lists are in the order in which the friends were added.
    const SocApiUsers& allFriends() const { return all_.list; }
    const SocApiUsers& appFriends() const { return app_.list; }
    const SocApiUsers& notInAppFriends() const { return notInApp_.list; }
    const Hash& allFriendsHash() const { return all_.hash; }
    const Hash& appFriendsHash() const { return app_.hash; }
    const Hash& notInAppFriendsHash() const { return notInApp_.hash; }
    std::string appFriendIds() const; // separated by commas, for the game server

private:
    struct Collection {
        SocApiUsers list;
        Hash hash;
        void add(const SocApiUserPtr& user);
        void remove(const std::string& id);
    };
    Collection all_, app_, notInApp_;
    Hash known_; // last record of each friend who plays the game, including friends from earlier loads
};

} // namespace hollyfen
