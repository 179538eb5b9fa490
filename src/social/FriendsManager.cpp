#include "social/FriendsManager.h"

namespace hollyfen {

FriendsManager& FriendsManager::instance() {
    static FriendsManager manager;
    return manager;
}

void FriendsManager::Collection::add(const SocApiUserPtr& user) {
    list.push_back(user);
    usersById.emplace(user->network_id, user);
}

void FriendsManager::Collection::remove(const std::string& id) {
    if (usersById.erase(id) > 0) std::erase_if(list, [&id](const SocApiUserPtr& user) { return user->network_id == id; });
}

void FriendsManager::reset() {
    playerProfile.reset();
    allFriends_ = appFriends_ = notInAppFriends_ = {};
}

void FriendsManager::addAppFriend(const SocApiUserPtr& user) {
    if (!user || appFriends_.usersById.contains(user->network_id)) return;
    SocApiUserPtr& lastProfile = lastProfiles_[user->network_id]; // null if the friend was never loaded before
    if (lastProfile) user->copyGameData(*lastProfile); // for example the friend's level, which only the game server knows
    lastProfile = user;
    constexpr bool playsTheGame = true;
    addFriend(user, playsTheGame);
}

// Adds a friend to the lists of the player's friends. `isApp`: true if the friend plays the game.
void FriendsManager::addFriend(const SocApiUserPtr& user, bool isApp) {
    if (!user) return;

    // Add a new friend to the list of all friends, and to the list of those who play or do not play.
    const bool isNew = !allFriends_.usersById.contains(user->network_id);
    if (isNew) {
        allFriends_.add(user);
        (isApp ? appFriends_ : notInAppFriends_).add(user);
        return;
    }

    // If a known friend has started to play, the player cannot invite them any more. The next login adds them to `appFriends_`.
    if (isApp) notInAppFriends_.remove(user->network_id);
}

std::string FriendsManager::appFriendIds() const {
    std::string ids;
    for (const SocApiUserPtr& user : appFriends_.list) ids += (ids.empty() ? "" : ",") + user->network_id;
    return ids;
}

} // namespace hollyfen
