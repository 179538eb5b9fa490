#pragma once

#include "runtime/data/Event.h"
#include "social/SocApiUser.h"

#include <memory>

namespace hollyfen {

class SocApiNetwork;

// Loads the player's profile from a social network, then the friends who play the game, and then all friends.
// At the end, dispatches FRIENDS_LOADED, even if requests have failed.
class FriendsLoader : public rt::EventDispatcher {
public:
    static constexpr const char* FRIENDS_LOADED = "friends_loaded";
    // True if a request of the last load has failed, for example because of an outage. The game loads the friends again later.
    static inline bool isIncomplete = false;

    explicit FriendsLoader(std::shared_ptr<SocApiNetwork> api) : api_(std::move(api)) {}
    void load();
    static void abandonLoad();         // from now on, ignores all responses to the running load
    void loadFriendsAfterPermission(); // must be called when the player has granted access to the friend list

private:
    template <class Step>
    auto ignoreIfOutdated(Step step);
    void loadAppFriends();
    static void reportPlayerToAnalytics(int friendCount);
    void loadAllFriends();

    const std::shared_ptr<SocApiNetwork> api_;
};

} // namespace hollyfen
