#include "social/FriendsLock.h"

#include "app/Display.h"
#include "base/GuiEvent.h"
#include "base/log/Log.h"

#include <algorithm>

namespace hollyfen {

FriendsLock& FriendsLock::instance() {
    static FriendsLock lock;
    return lock;
}

// Called when the game server has sent which requests the player has already sent to friends. Each of them is a lock: the player
// cannot send the same request to the same friend again.
//
// In spite of its name, this function keeps the old locks, and adds the new ones.
void FriendsLock::setList(const rt::Value& list) {
    for (const rt::Value& lock : list.items()) {
        const std::string id = lock["friend_id"].text(); // the server sends the id as a number or as a string
        // In spite of its name, `request_id` is the kind of request, for example "send a life".
        if (id.empty() || !lock["request_id"].exists())
            Log::w("[FriendsLock] setList :: ignored an invalid record");
        else
            sentRequests_.emplace_back(id, lock["request_id"].integer());
    }
}

bool FriendsLock::isLocked(const std::string& friendId, int requestType) const {
    return std::ranges::find(sentRequests_, std::pair(friendId, requestType)) != sentRequests_.end();
}

void FriendsLock::addToLock(const std::string& friendId, int requestType) {
    sentRequests_.emplace_back(friendId, requestType);
    Display::dispEvent(GuiEvent::UI_UPDATE_FRIENDS);
}

void FriendsLock::removeLock(const std::string& friendId, int requestType) {
    // Called when a request has failed. Remove only one entry. The list contains the same entry a second time if the game server
    // has reported an earlier request of this kind to the same friend. Keep this second entry.
    const auto found = std::ranges::find(sentRequests_, std::pair(friendId, requestType));
    if (found != sentRequests_.end()) sentRequests_.erase(found);
    Display::dispEvent(GuiEvent::UI_UPDATE_FRIENDS);
}

} // namespace hollyfen
