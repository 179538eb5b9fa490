#include "social/FriendsLoader.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "app/Main.h"
#include "base/NetworkEvent.h"
#include "base/log/Log.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "social/networks/SocApiNetwork.h"

namespace hollyfen {
namespace {

// Number of the newest load. All FriendsLoader objects share this number, because they all fill the same FriendsManager.
int currentLoadId = 0;

} // namespace

// Returns a callback that runs `step` only if no newer load has begun when the response arrives.
template <class Step>
auto FriendsLoader::ignoreIfOutdated(Step step) {
    return SocApiNetwork::UsersCallback(this, [step, load = currentLoadId](const SocApiUsers& users) {
        if (load == currentLoadId) step(users);
    });
}

void FriendsLoader::abandonLoad() { ++currentLoadId; }

// Called when the player has logged in to a social network. Loads the player's profile, then the friends who play the game, and
// then all friends. Also called for a guest, who has no friends.
void FriendsLoader::load() {
    Log::i("[FriendsLoader] load ::", PellSocApi::network());

    // Forget the previous player's friends. If an earlier load is still running, its responses are ignored from now on.
    ++currentLoadId;
    isIncomplete = false; // becomes true if a request fails
    FriendsManager::instance().reset();

    // Load the player's profile.
    api_->getAppUserInfo(ignoreIfOutdated([this](const SocApiUsers& users) {
        Log::i("[FriendsLoader] player ::", users.size());

        // If the social network has not sent the profile, use an empty profile, so that the game can continue.
        SocApiUserPtr me = users.empty() ? nullptr : users.front();
        if (!me) me = std::make_shared<SocApiUser>();
        FriendsManager::instance().playerProfile = me;
        Main::player.socData = me;

        loadAppFriends(); // the next step
    }));
}

// Loads the friends who play the game ("app friends"), and then all friends. Called when the player's profile is known.
void FriendsLoader::loadAppFriends() {
    api_->getAppFriends(ignoreIfOutdated([this](const SocApiUsers& users) { // the list is empty if the request has failed
        Log::i("[FriendsLoader] friends who play ::", users.size());
        for (const SocApiUserPtr& user : users) FriendsManager::instance().addAppFriend(user);

        // Tell the statistics and the rest of the game that these friends are known now.
        reportPlayerToAnalytics(int(users.size()));
        PellSocApi::GLOBAL_DISPATCHER().dispatch(NetworkEvent::FRIENDS_APP_LIST_LOADED);

        loadAllFriends(); // the last step
    }));
}

void FriendsLoader::reportPlayerToAnalytics(int friendCount) {
    const std::string playerId = PellSocApi::KT_network_user_id();
    const SocApiUserPtr& me = FriendsManager::instance().playerProfile;
    auto& analytics = KontagentApiWrapperMobile::instance();
    analytics.trackUserInformation(playerId, std::atoi(me->birthYear().c_str()), me->sex, friendCount);
    const bool isGuest = PellSocApi::isNO();
    if (!isGuest) analytics.api.trackPageRequest(playerId);
}

void FriendsLoader::loadAllFriends() {
    api_->getAllFriends(ignoreIfOutdated([this](const SocApiUsers& users) {
        Log::i("[FriendsLoader] all friends ::", users.size());
        for (const SocApiUserPtr& user : users) FriendsManager::instance().addFriend(user);
        PellSocApi::GLOBAL_DISPATCHER().dispatch(NetworkEvent::FRIENDS_LIST_LOADED);
        dispatch(FRIENDS_LOADED);
    }));
}

void FriendsLoader::loadFriendsAfterPermission() {
    if (!FriendsManager::instance().playerProfile)
        return; // load() is still waiting for the player's profile and will load the friends next
    if (!FriendsManager::instance().allFriends().empty()) return dispatch(FRIENDS_LOADED);
    ++currentLoadId;
    loadAppFriends();
}

} // namespace hollyfen
