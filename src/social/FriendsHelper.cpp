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

// Returns the friend's priority in the list of friends whom the player can ask for extra moves: friends with priority 1 come
// first, friends with priority 10 last. Returns no value if the friend must not be in the list.
std::optional<int> priorityFor3Moves(const SocApiUser& user) {
    const bool playsTheGame = FriendsManager::instance().appFriendsHash().contains(user.network_id);
    if (!playsTheGame) return user.online ? 3 : 6;

    const int daysAway = user.last_days_visit;
    const bool isUnknown = daysAway < 0, hasPlayedRecently = daysAway < 3, isLongAway = daysAway >= 5;
    if (isUnknown || hasPlayedRecently) return {};   // the list is only for friends who have not played for some days
    const int stepsBehind = user.paying > 0 ? 0 : 1; // paying friends come directly before the others
    if (isLongAway) return (user.online ? 7 : 9) + stepsBehind;
    return (user.online ? 1 : 4) + stepsBehind;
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
    std::array<SocApiUsers, 11> groups; // groups[n]: the friends with priority n
    for (const SocApiUserPtr& user : FriendsManager::instance().allFriends()) {
        Log::i("[FriendsHelper] getListFor3MovesRequests ::", user->online, user->last_name);
        if (const auto priority = priorityFor3Moves(*user)) groups[std::size_t(*priority)].push_back(user);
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
