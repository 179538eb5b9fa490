#pragma once

#include "runtime/data/Event.h"
#include "social/SocApiUser.h"

#include <memory>

namespace hollyfen {

class SocApiNetwork;

// Loads the player, the friends who play the game and then all friends from a social network into FriendsManager. A load always
// ends with FRIENDS_LOADED, even if requests fail, unless a newer load has begun. Responses to an older load are ignored.
class FriendsLoader : public rt::Dispatcher {
public:
    static constexpr const char* FRIENDS_LOADED = "friends_loaded";
    static inline bool hasGaps = false; // true if a request of the last load got no valid response

    explicit FriendsLoader(std::shared_ptr<SocApiNetwork> api) : api_(std::move(api)) {}
    void load();
    static void abandonLoad();         // ignores all further responses to the running load
    void loadFriendsAfterPermission(); // must be called when the player has granted access to the friend list

private:
    template <class Step>
    auto ifCurrent(Step step);
    void loadAppFriends();
    void loadAllFriends();

    const std::shared_ptr<SocApiNetwork> api_;
};

} // namespace hollyfen
