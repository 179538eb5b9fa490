#include "social/FriendsHelper.h"

#include "base/log/Log.h"
#include "social/FriendsLock.h"
#include "social/FriendsManager.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <optional>

namespace hollyfen {
namespace {

template <class Test>
SocApiUsers filtered(const SocApiUsers& friends, Test test) {
    SocApiUsers list;
    std::ranges::copy_if(friends, std::back_inserter(list), test);
    return list;
}

// Returns the friend with this id, or null if no friend who plays the game has this id.
SocApiUser* findAppFriend(const rt::Value& id, const char* operation) {
    const auto& hash = FriendsManager::instance().appFriendsHash();
    const auto found = hash.find(id.text());
    if (found != hash.end()) return found->second.get();
    Log::w("FriendsHelper." + std::string(operation) + ": lost friend with id=" + id.text());
    return nullptr;
}

// Returns the friend's group, from 1 to 10. When the player can ask a friend for extra moves, the game first suggests the friends
// in group 1, and the friends in group 10 last. Returns no value if the game should not suggest this friend.
std::optional<int> priorityFor3Moves(const SocApiUser& user) {
    constexpr int recent = 3, longAway = 5; // days
    // Groups 3 and 6 are for friends who do not play the game.
    if (!FriendsManager::instance().appFriendsHash().contains(user.network_id)) return user.online ? 3 : 6;
    if (user.last_days_visit < recent) return {}; // an unknown last visit (-1) counts as recent
    const bool isPaying = user.paying > 0, isLongAway = user.last_days_visit >= longAway;
    if (!isLongAway && user.online) return isPaying ? 1 : 2;
    if (!isLongAway) return isPaying ? 4 : 5;
    if (user.online) return isPaying ? 7 : 8;
    return isPaying ? 9 : 10;
}

} // namespace

SocApiUsers FriendsHelper::getNotLocked(const SocApiUsers& friends, int requestType) {
    return filtered(friends,
                    [&](const SocApiUserPtr& user) { return !FriendsLock::instance().isLocked(user->network_id, requestType); });
}

void FriendsHelper::sortByOnline(SocApiUsers& friends) {
    std::ranges::stable_partition(friends, [](const SocApiUserPtr& user) { return user->online; });
}

SocApiUsers FriendsHelper::getJammedFriends(const SocApiUsers& friends) {
    return filtered(friends, [](const SocApiUserPtr& user) { return user->isStuck; });
}

SocApiUsers FriendsHelper::getListFor3MovesRequests() {
    std::array<SocApiUsers, 11> groups; // the index is the number from priorityFor3Moves()
    for (const SocApiUserPtr& user : FriendsManager::instance().allFriends()) {
        Log::i("[FriendsHelper] getListFor3MovesRequests ::", user->online, user->last_name);
        if (const auto group = priorityFor3Moves(*user)) groups[std::size_t(*group)].push_back(user);
    }
    SocApiUsers list;
    for (const SocApiUsers& group : groups) list.insert(list.end(), group.begin(), group.end());
    return list;
}

void FriendsHelper::setVipForAppFriendsBy(const rt::Value& records) {
    for (const rt::Value& record : records.items())
        if (SocApiUser* const user = findAppFriend(record["user_id"], "setVipForAppFriendsBy")) user->vip = true;
}

void FriendsHelper::setCollectedForAppFriendsBy(const rt::Value& ids) {
    for (const rt::Value& id : ids.items())
        if (SocApiUser* const user = findAppFriend(id, "setCollectedForAppFriendsBy")) user->collected = true;
}

void FriendsHelper::setLevelDataForAppFriendsBy(const rt::Value& records) {
    for (const rt::Value& record : records.items()) {
        SocApiUser* const user = findAppFriend(record["user_id"], "setLevelDataForAppFriendsBy");
        if (!user) continue;
        user->level = record["level"].integer();
        user->last_days_visit = record["last_days_visit"].integer();
        user->paying = record["paying"].integer();
    }
}

} // namespace hollyfen
