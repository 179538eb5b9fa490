#include "social/networks/OKMNetwork.h"

#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "base/log/Log.h"
#include "server/Connection.h"
#include "social/WallPostImageType.h"
#include "social/networks/OKConnect.h"
#include "toolkit/windows/NotificationToaster.h"

#include <cmath>

namespace hollyfen {

using rt::Value;

constexpr std::size_t maxFriends = 90; // in each list

std::string OKMNetwork::getUserNetworkId() const { return OKConnect::uid; }
std::string OKMNetwork::loginData() const {
    return tokenIfServerIsSecure(Connection::SOCIAL_BACKEND_OK, OKConnect::access_token);
}

void OKMNetwork::callApi(const std::string& method, const Value& parameters, ApiRequestQueue::AnswerCallback done) const {
    OKConnect::callApi(method, parameters, std::move(done));
}

void OKMNetwork::getAppFriends(UsersCallback callback) {
    getFriends({"friends.getAppUsers", Value::record(), "uids"}, maxFriends, std::move(callback));
}

void OKMNetwork::getAllFriends(UsersCallback callback) {
    getFriends({"friends.get", Value::record()}, maxFriends, std::move(callback));
}

WebSocialNetwork::ListRequest OKMNetwork::profilesRequest(const std::string& ids) const {
    return {"users.getInfo", Value::record({{"uids", ids}, {"fields", "first_name,last_name,name,pic_1,gender,birthday"}})};
}

void OKMNetwork::readProfile(const Value& profile, SocApiUser& user) const {
    user.photo = profile["pic_1"].text();
    user.sex = std::string(profile["gender"].text() == "female" ? SocApiUser::FEMALE : SocApiUser::MALE);
    user.birthDate = profile["birthday"].text();
}

void OKMNetwork::showInviteWindow() {
    trackInvitationToNonPlayers();
    sendNoticeOnWall(getUserNetworkId(), LangManager::getText("trythisapp"), &WallPostImageType::DAILY);
}

// Publishes a post with this message in the social network OK, for example about a success of the player or as an invitation.
// `onOK` is called when the post was published. The unnamed parameters are not used.
void OKMNetwork::sendNoticeOnWall(const std::string& userId, const std::string& message, const WallPostImageType* /*image*/,
                                  int /*photoId*/, OwnedCallback<> onOK, const std::string& /*imageKey*/) {
    const std::string comment = message + " " + Connection::STORE_LINK;

    // Add a number that changes with the time to the link in the post. Otherwise, the social network would treat a second post as
    // a duplicate. The number has no other meaning and no unit.
    const double changingNumber = std::floor(rt::wallClock() * 1000) / 3600;
    const std::string link = fmt::format("{}?v={}", Connection::OK_MOBILE_SHARE_URL, changingNumber);

    // Publish the post.
    callApi("share.addLink", Value::record({{"linkUrl", link}, {"comment", comment}}), [onOK](const ApiAnswer& answer) {
        if (answer.kind == ApiAnswer::Good) onOK();
    });

    trackPost(trackingTag(comment, userId)); // for the statistics
}

// Called when the player invites a friend to the game or asks a friend for help. Sends the friend a message. OK can send a
// message to only one friend at a time, so only the first friend in `ids` gets it. If this fails, the player sees a short notice,
// and no callback is called.
void OKMNetwork::sendRequest(const std::string& message, const UserIds& ids, IdsCallback onOk, IdsCallback /*onFail*/,
                             IdsCallback /*onCancel*/) {
    if (ids.empty()) return;
    const std::string recipient = ids.front();

    // Called when the social network has answered.
    const auto onAnswer = [onOk, recipient](const ApiAnswer& answer) {
        if (answer.kind == ApiAnswer::Good) return onOk({recipient});
        NotificationToaster::getInstance().show(LangManager::getText("message_not_sent"_text), NotificationToaster::CROSS_MARK);
    };

    // Send the message.
    callApi("messages.send", Value::record({{"friend_uid", recipient}, {"text", message}}), onAnswer);
}

void OKMNetwork::onOrderFailed(const std::string& error) { Log::w("OKM: Order fail", error); }

} // namespace hollyfen
