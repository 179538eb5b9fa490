#include "social/mail/InviteRequestDialogMobile.h"

#include "analytics/PellStatistics.h"
#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "server/Connection.h"
#include "social/FriendsHelper.h"
#include "social/FriendsLock.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"

#include <fmt/ranges.h>

namespace hollyfen {
namespace {

using Ids = Connection::Ids;
constexpr int inviteRequestType = Connection::FRIEND_REQUEST_INVITE;
constexpr std::size_t maxFriendsPerDialog = 30;

void trackInvitations(const Ids& invited) {
    PellSocApi::api->trackInvitation(invited);
    PellStatistics::trackRequest(Main::player.user_id, fmt::format("{}", fmt::join(invited, ",")));
}

// Called when the player has invited friends in a dialog of Facebook. Locks these friends, so that the player cannot invite them
// again.
// - group: the friends whom the dialog has offered
// - reached: the Facebook ids of the friends who were really invited
// - message: the text of the invitation
void onInvitedOnFacebook(const SocApiUsers& group, const Ids& reached, const std::string& message) {
    if (reached.empty()) return;

    // Tell the game server and the statistics about the invitations, and lock the friends' Facebook ids.
    Connection::sendFriendsRequests(reached, inviteRequestType, message);
    Connection::addLock(reached, inviteRequestType);
    trackInvitations(reached);

    // Facebook does not send the real ids of some friends, so the game has given them ids of its own. Lock these ids too. If only
    // a part of the group was invited, this is not possible, because the game cannot tell who the invited friends are.
    const bool wasWholeGroupInvited = reached.size() == group.size();
    if (!wasWholeGroupInvited) return;
    for (const SocApiUserPtr& user : group) {
        const bool hasIdFromGame = user->needsInviteToken;
        if (hasIdFromGame) FriendsLock::instance().addToLock(user->network_id, inviteRequestType);
    }
}

// Invites Facebook friends to play the game. Facebook opens a dialog for this, which can only invite 30 friends. So the friends
// are invited in groups, with one dialog after the other.
void inviteOnFacebook(SocApiUsers friends) {
    // Split the list: the first 30 friends, and the rest.
    const auto endOfGroup = friends.begin() + std::ptrdiff_t(std::min(friends.size(), maxFriendsPerDialog));
    const SocApiUsers group(friends.begin(), endOfGroup), rest(endOfGroup, friends.end());

    // Facebook identifies some friends by a token instead of an id.
    Ids addresses;
    for (const SocApiUserPtr& user : group) addresses.push_back(user->needsInviteToken ? user->inviteToken : user->network_id);

    // When the player has sent the invitations, open the dialog for the rest.
    const std::string message = LangManager::getText("trythisapp");
    const auto onSent = [group, rest, message](const Ids& reached) {
        onInvitedOnFacebook(group, reached, message);
        if (!rest.empty()) inviteOnFacebook(rest);
    };
    PellSocApi::api->sendInvite(message, addresses, {PellSocApi::api.get(), onSent});
}

} // namespace

SocApiUsers InviteRequestDialogMobile::candidates() const {
    SocApiUsers list = FriendsHelper::getNotLocked(FriendsManager::instance().notInAppFriends(), inviteRequestType);
    FriendsHelper::sortByOnline(list);
    return list;
}

void InviteRequestDialogMobile::sendRequests(const SocApiUsers& chosen) {
    if (PellSocApi::isFb()) return inviteOnFacebook(chosen);
    constexpr int invitationsPerFriend = 1;
    Connection::sendRequestsToFriends(idsOf(chosen), inviteRequestType, invitationsPerFriend, trackInvitations);
}

} // namespace hollyfen
