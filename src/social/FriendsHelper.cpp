#include "social/FriendsHelper.h"

#include "base/GameUtils.h"
#include "base/lang/TextKey.h"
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

// A player without moves can ask a friend for extra moves. Returns the friend's priority in the list of these friends. Returns no
// value if the friend must not be in the list.
//
// The priorities, from the first friend in the list to the last:
// - 1, 2: has not played for three or four days, and is online now
// - 3: does not play the game, and is online now
// - 4, 5: has not played for three or four days, and is offline
// - 6: does not play the game, and is offline
// - 7, 8: has not played for five days or more, and is online now
// - 9, 10: has not played for five days or more, and is offline
//
// Where there are two numbers, the first number is for friends who have paid for something in the game.
std::optional<int> priorityFor3MovesRequest(const SocApiUser& user) {
    const bool playsTheGame = FriendsManager::instance().appFriendsHash().contains(user.network_id);
    if (!playsTheGame) return user.online ? 3 : 6;

    // The list is only for friends who have not played for some days. So leave out all others.
    const int daysAway = user.last_days_visit;
    const bool isUnknown = daysAway < 0, hasPlayedRecently = daysAway < 3, isLongAway = daysAway >= 5;
    if (isUnknown || hasPlayedRecently) return {};

    // Choose the first or the second number of the pair.
    const int stepsBehind = user.paying > 0 ? 0 : 1;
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
    return filtered(friends, [](const SocApiUserPtr& user) { return user->isStuckOnLevel; });
}

// A player without moves can ask a friend for extra moves. Returns the friends whom the player can ask. The friend who should be
// asked first is the first in the list.
SocApiUsers FriendsHelper::getListFor3MovesRequests() {
    // Put friends with the same priority into the same group. Priorities go from 1 to 10, and `groups[0]` stays empty.
    std::array<SocApiUsers, 11> groups;
    for (const SocApiUserPtr& user : FriendsManager::instance().allFriends()) {
        Log::i("[FriendsHelper] getListFor3MovesRequests ::", user->online, user->last_name);
        // A friend without a priority must not be in the list.
        if (const auto priority = priorityFor3MovesRequest(*user)) groups[std::size_t(*priority)].push_back(user);
    }

    // Join the groups to one list. Friends with priority 1 come first.
    SocApiUsers list;
    for (const SocApiUsers& group : groups) list.insert(list.end(), group.begin(), group.end());
    return list;
}

std::string FriendsHelper::randomMessageKey() {
    constexpr int messageCount = 13, firstNumber = 1;
    const int number = GameUtils::getRandom(messageCount - 1, firstNumber); // a random number from 1 to 13
    return "post_invite_"_text + std::to_string(number);
}

void FriendsHelper::setVipForAppFriendsBy(const rt::Value& records) {
    for (const rt::Value& record : records.items())
        if (SocApiUser* const user = findAppFriend(record["user_id"], "setVipForAppFriendsBy")) user->vip = true;
}

void FriendsHelper::setCollectedForAppFriendsBy(const rt::Value& ids) {
    for (const rt::Value& id : ids.items())
        if (SocApiUser* const user = findAppFriend(id, "setCollectedForAppFriendsBy")) user->collected = true;
}

// Stores in the friends' profiles how far the friends are in the game, as the game server has reported it. "App friends" are
// friends who play the game.
void FriendsHelper::setLevelDataForAppFriendsBy(const rt::Value& records) {
    for (const rt::Value& record : records.items()) {
        SocApiUser* const user = findAppFriend(record["user_id"], "setLevelDataForAppFriendsBy");
        if (!user) continue; // there is no such friend
        user->level = record["level"].integer();
        user->last_days_visit = record["last_days_visit"].integer(); // number of days since the friend last played
        user->paying = record["paying"].integer();                   // more than 0 if the friend has paid for something
    }
}

} // namespace hollyfen
