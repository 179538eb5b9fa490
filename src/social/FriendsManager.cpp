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
    playerProfile.reset();
    allFriends_ = appFriends_ = notInAppFriends_ = {};
}

void FriendsManager::addAppFriend(const SocApiUserPtr& user) {
    if (!user || appFriends_.hash.contains(user->network_id)) return;
    SocApiUserPtr& knownProfile = knownAppFriends_[user->network_id];
    // Copy what the game server has reported about this friend, because the social network does not send this data.
    if (knownProfile) static_cast<FriendGameData&>(*user) = *knownProfile;
    knownProfile = user;
    constexpr bool playsTheGame = true;
    addFriend(user, playsTheGame);
}

void FriendsManager::addFriend(const SocApiUserPtr& user, bool isApp) {
    if (!user) return;
    if (allFriends_.hash.contains(user->network_id)) {
        // The friend has started to play, so the player can no longer invite them. The friend is added to `appFriends_` only when
        // all friends are loaded again.
        if (isApp) notInAppFriends_.remove(user->network_id);
        return;
    }
    allFriends_.add(user);
    (isApp ? appFriends_ : notInAppFriends_).add(user);
}

std::string FriendsManager::appFriendIds() const {
    std::string ids;
    for (const SocApiUserPtr& user : appFriends_.list) ids += (ids.empty() ? "" : ",") + user->network_id;
    return ids;
}

} // namespace hollyfen
