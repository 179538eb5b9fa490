#include "social/networks/VKMNetwork.h"

#include "base/lang/LangManager.h"
#include "runtime/net/ParsedUrl.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"
#include "social/WallPostImageType.h"
#include "social/networks/VKConnect.h"
#include "toolkit/WebBrowser.h"

namespace hollyfen {

using rt::Value;

// Maximum number of friends in the list of all friends. There is no maximum for the list of friends who play the game.
constexpr int maxFriends = 50;

std::string VKMNetwork::getUserNetworkId() const { return VKConnect::uid; }

void VKMNetwork::callApi(const std::string& method, const Value& parameters, ApiRequestQueue::AnswerCallback done) const {
    VKConnect::callApi(method, parameters, std::move(done));
}

void VKMNetwork::getAppFriends(UsersCallback callback) {
    getFriends({"friends.getAppUsers", Value::record(), "response"}, unlimited, std::move(callback));
}

void VKMNetwork::getAllFriends(UsersCallback callback) {
    getFriends({"friends.get", Value::record({{"count", maxFriends}}), "response"}, maxFriends, std::move(callback));
}

WebSocialNetwork::ListRequest VKMNetwork::profilesRequest(const std::string& ids) const {
    return {"users.get",
            Value::record({{"uids", ids}, {"fields", "uid,first_name,last_name,photo_medium,photo_200,sex,bdate,online"}}),
            "response"};
}

void VKMNetwork::readProfile(const Value& profile, SocApiUser& user) const {
    user.photo = profile["photo_medium"].text();
    user.setLargePhotoUrl(profile["photo_200"].text());
    const bool isSexKnown = profile["sex"].boolean(); // 0: unknown
    user.sex = isSexKnown ? profile["sex"].text() : "";
    user.birthDate = profile["bdate"].text();
    user.online = profile["online"].boolean();
}

// Opens a web page of the social network VK, on which the player can publish a post, for example about a success. VK does not
// report whether the player has done this, so `onOK` is never called.
void VKMNetwork::sendNoticeOnWall(const std::string& userId, const std::string& message, const WallPostImageType* image,
                                  int /*photoId*/, OwnedCallback<> /*onOK*/, const std::string& /*imageKey*/) {
    // The address of the page contains the text and the picture of the post. VK has chosen the names of these parameters.
    const std::string page = PellSocApi::settingsOf(PellSocApi::VKMOBILE)["site"].text() + "/share.php";
    const Value query = Value::record({{"noparse", "true"},
                                       {"_fm", "1"},
                                       {"url", Connection::STORE_LINK},
                                       {"title", LangManager::getText("game_name")},
                                       {"description", message},
                                       {"image", wallPostPictureUrl(image, ".jpg")}});

    WebBrowser::show(rt::withQuery(page, query), {.allowedUrlPrefix = page});

    // For the statistics, this already counts as a post. The tag identifies the post.
    const std::string tag = trackingTag(message, userId.empty() ? getUserNetworkId() : userId);
    trackPost(tag);
}

// Opens VK's page for posts instead of sending a request. VK does not report the result, so the callbacks are never called.
void VKMNetwork::sendRequest(const std::string& message, const UserIds& ids, IdsCallback /*onOk*/, IdsCallback /*onFail*/,
                             IdsCallback /*onCancel*/) {
    sendNoticeOnWall(commaSeparated(ids), message, &WallPostImageType::STEEPER_FRIEND);
}

// On VK, the game has no window for invitations. It only reports to the statistics service that the player has invited friends.
void VKMNetwork::showInviteWindow() { trackInvitationToNonPlayers(); }

} // namespace hollyfen
