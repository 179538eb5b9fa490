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

using UserIds = Connection::IdList;
constexpr int inviteRequestType = Connection::FRIEND_REQUEST_INVITE;
constexpr std::size_t maxFriendsPerDialog = 30;

void trackInvitations(const UserIds& invited) {
    PellSocApi::api->trackInvitation(invited);
    PellStatistics::trackRequest(Main::player.user_id, fmt::format("{}", fmt::join(invited, ",")));
}

// Removes friends from the list of those whom the player can invite. Friends with a real Facebook id were already removed by
// Connection::addLock(). The other friends have an id that the game has calculated from their names.
void removeFromInvitationList(const SocApiUsers& friends) {
    for (const SocApiUserPtr& user : friends)
        if (user->isRealIdUnknown) FriendsLock::instance().addToLock(user->network_id, inviteRequestType);
}

// Called when the player has invited friends in a dialog of Facebook.
// - group: the friends whom the dialog has offered
// - reached: the ids of the friends who were really invited
// - message: the text of the invitation
void onInvitedOnFacebook(const SocApiUsers& group, const UserIds& reached, const std::string& message) {
    if (reached.empty()) return;

    // Tell the game server and the statistics who was invited.
    Connection::sendFriendsRequests(reached, inviteRequestType, message);
    Connection::addLock(reached, inviteRequestType);
    trackInvitations(reached);

    // The player should not invite the same friends again. If all friends in the group were invited, remove them from the list of
    // those whom the player can invite. If only some were invited, the game cannot tell who they are: it knows the names of the
    // friends in `group`, but only the ids in `reached`.
    const bool wasWholeGroupInvited = reached.size() == group.size();
    if (wasWholeGroupInvited) removeFromInvitationList(group);
}

// Invites Facebook friends to play the game. Facebook opens a dialog for this, which can only invite 30 friends. So the friends
// are invited in groups, with one dialog after the other.
void inviteOnFacebook(SocApiUsers friends) {
    // Split the list: the first 30 friends, and the rest.
    const auto endOfGroup = friends.begin() + std::ptrdiff_t(std::min(friends.size(), maxFriendsPerDialog));
    const SocApiUsers group(friends.begin(), endOfGroup), rest(endOfGroup, friends.end());

    // Facebook does not tell the game the real id of some friends, but only an id for invitations.
    UserIds addresses;
    for (const SocApiUserPtr& user : group) addresses.push_back(user->isRealIdUnknown ? user->inviteId : user->network_id);

    // When the player has sent the invitations, open the dialog for the rest.
    const std::string message = LangManager::getText("trythisapp");
    const auto onSent = [group, rest, message](const UserIds& reached) {
        onInvitedOnFacebook(group, reached, message);
        if (!rest.empty()) inviteOnFacebook(rest);
    };
    PellSocApi::api->sendInvite(message, addresses, {PellSocApi::api.get(), onSent});
}

} // namespace

SocApiUsers InviteRequestDialogMobile::possibleRecipients() const {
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
