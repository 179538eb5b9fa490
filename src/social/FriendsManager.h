#pragma once

#include "social/SocApiUser.h"

#include <string>
#include <unordered_map>

namespace hollyfen {

// Who is known of the current network: the player and his friends, those who play the game apart from those who do not.
class FriendsManager {
public:
    using Hash = std::unordered_map<std::string, SocApiUserPtr>; // by network id

    static FriendsManager& instance();

    SocApiUserPtr me; // none before the first network has told
    void reset();     // what the game server has told of them stays for those who come again, as after an outage
    void addAppFriend(const SocApiUserPtr& user);
    void addFriend(const SocApiUserPtr& user, bool isApp = false); // who is known already stays as he is

    // In the order in which they were added.
    const SocApiUsers& allFriends() const { return all_.list; }
    const SocApiUsers& appFriends() const { return app_.list; }
    const SocApiUsers& notInAppFriends() const { return notInApp_.list; }
    const Hash& allFriendsHash() const { return all_.hash; }
    const Hash& appFriendsHash() const { return app_.hash; }
    const Hash& notInAppFriendsHash() const { return notInApp_.hash; }
    std::string appFriendIds() const; // joined by ",", as the game server takes them

private:
    struct Collection {
        SocApiUsers list;
        Hash hash;
        void add(const SocApiUserPtr& user);
        void remove(const std::string& id);
    };
    Collection all_, app_, notInApp_;
    Hash known_; // the last record of each who plays, also of an earlier load
};

} // namespace hollyfen
