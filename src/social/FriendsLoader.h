#pragma once

#include "runtime/data/Event.h"
#include "social/SocApiUser.h"

#include <memory>

namespace hollyfen {

class SocApiNetwork;

// Fills the registry through the adapter of a network: the player, the friends who play, then all friends. Whatever the network
// answers, it ends with FRIENDS_LOADED, unless a later load has begun: answers to an earlier one are dropped.
class FriendsLoader : public rt::Dispatcher {
public:
    static constexpr const char* FRIENDS_LOADED = "friends_loaded";
    static inline bool hasGaps = false; // the network was silent to a question of the last load

    explicit FriendsLoader(std::shared_ptr<SocApiNetwork> api) : api_(std::move(api)) {}
    void load();
    static void abandonLoad();         // another network is on its way
    void loadFriendsAfterPermission(); // to read the friends was granted

private:
    template <class Step>
    auto ifCurrent(Step step);
    void loadAppFriends();
    void loadAllFriends();

    const std::shared_ptr<SocApiNetwork> api_;
};

} // namespace hollyfen
