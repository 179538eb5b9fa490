#include "social/FriendsManager.h"

namespace hollyfen {

FriendsManager& FriendsManager::instance() {
    static FriendsManager manager;
    return manager;
}

void FriendsManager::Collection::add(const SocApiUserPtr& user) {
    list.push_back(user);
    hash.emplace(user->network_id, user);
}

void FriendsManager::Collection::remove(const std::string& id) {
    if (hash.erase(id) > 0) std::erase_if(list, [&id](const SocApiUserPtr& user) { return user->network_id == id; });
}

void FriendsManager::reset() {
    me.reset();
    all_ = app_ = notInApp_ = {};
}

void FriendsManager::addAppFriend(const SocApiUserPtr& user) {
    if (!user || app_.hash.contains(user->network_id)) return;
    if (const SocApiUserPtr before = std::exchange(known_[user->network_id], user)) static_cast<FriendNews&>(*user) = *before;
    addFriend(user, true);
}

void FriendsManager::addFriend(const SocApiUserPtr& user, bool isApp) {
    if (!user) return;
    if (all_.hash.contains(user->network_id)) {
        if (isApp) notInApp_.remove(user->network_id); // the friend is added to `app_` when the friends are loaded again
        return;
    }
    all_.add(user);
    (isApp ? app_ : notInApp_).add(user);
}

std::string FriendsManager::appFriendIds() const {
    std::string ids;
    for (const SocApiUserPtr& user : app_.list) ids += (ids.empty() ? "" : ",") + user->network_id;
    return ids;
}

} // namespace hollyfen
