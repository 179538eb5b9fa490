#include "social/networks/MMMNetwork.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "runtime/net/Http.h"
#include "runtime/net/ParsedUrl.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"
#include "social/networks/MMConnect.h"
#include "toolkit/WebBrowser.h"

#include <cmath>

namespace hollyfen {
namespace {

using rt::Value;

// Maximum number of friends in the list of all friends. There is no maximum for the list of friends who play the game.
constexpr std::size_t maxFriends = 50;

std::string setting(std::string_view name) { return PellSocApi::settingsOf(PellSocApi::MMMOBILE)[name].text(); }

} // namespace

std::string MMMNetwork::getUserNetworkId() const { return MMConnect::uid; }
// Returns an empty text if the connection to our server is not encrypted, because the token must stay secret.
std::string MMMNetwork::loginData() const {
    return tokenIfServerIsSecure(Connection::SOCIAL_BACKEND_MM, MMConnect::access_token);
}

// Sends a request to the social network Mail.ru, for example for the player's friends. `method` is the name of the request, such
// as "friends.get". `done` gets the answer.
void MMMNetwork::callApi(const std::string& method, const Value& parameters, ApiRequestQueue::AnswerCallback done) const {
    MMConnect::callApi(method, parameters, std::move(done));
}

void MMMNetwork::getAppFriends(UsersCallback callback) {
    getFriends({"friends.getAppUsers", Value::record()}, unlimited, std::move(callback));
}
void MMMNetwork::getAllFriends(UsersCallback callback) {
    getFriends({"friends.get", Value::record()}, maxFriends, std::move(callback));
}

WebSocialNetwork::ListRequest MMMNetwork::profilesRequest(const std::string& ids) const {
    return {"users.getInfo", Value::record({{"uids", ids}})};
}

void MMMNetwork::readProfile(const Value& profile, SocApiUser& user) const {
    user.photo = profile["pic_50"].text();
    user.sex = profile["sex"].integer(1) == 0 ? SocApiUser::MALE : SocApiUser::FEMALE;
    user.birthDate = profile["birthday"].text();
}

// On Mail.ru, the game has no window for invitations.
void MMMNetwork::showInviteWindow() { Log::i("invite..."); }

// Called when the player wants to tell friends about a success. Opens a web page of the social network Mail.ru, on which the
// player can publish a post. `onOK` is called when the post was published. The unnamed parameters are not used.
void MMMNetwork::sendNoticeOnWall(const std::string& userId, const std::string& message, const WallPostImageType* image,
                                  int /*photoId*/, OwnedCallback<> onOK, const std::string& /*imageKey*/) {
    // The address of the page contains the text and the picture of the post.
    const std::string page = setting("connect") + "/share";
    const Value query = Value::record({{"url", Connection::STORE_LINK},
                                       {"title", LangManager::getText("game_name")},
                                       {"description", message},
                                       {"imageurl", wallPostPictureUrl(image, ".jpg")}});

    // Called whenever the page goes to a new address. When the post was published, this address contains the query "success".
    const auto onLocation = [page, onOK](const std::string& url) {
        const rt::ParsedUrl address(url);
        const bool isPublished = address.isWithin(rt::ParsedUrl(page)) && address.query.starts_with("success");
        if (!isPublished) return;
        WebBrowser::closeIfOpen();
        onOK();
    };
    WebBrowser::show(rt::withQuery(page, query), {.onNewUrl = onLocation});

    // The statistics count how often this page was opened, whether or not the player then publishes the post.
    trackPost(trackingTag(message, userId));
}

// Called when the player invites a friend to the game or asks a friend for help. Sends the friend a message. Mail.ru can send a
// message to only one friend at a time, so only the first friend in `ids` gets it.
void MMMNetwork::sendRequest(const std::string& message, const UserIds& ids, IdsCallback onOk, IdsCallback onFail,
                             IdsCallback /*onCancel*/) {
    if (ids.empty()) return;
    const std::string recipient = ids.front();

    // Add a link to the message. It leads to a page on Mail.ru. The address of this page ends with the id of the player who sends
    // the message.
    const std::string text = message + " " + setting("site") + "/apps/" + rt::urlEncode(getUserNetworkId());

    // Send the message. Then tell the caller whether the friend has received it.
    const auto onAnswer = [onOk, onFail, recipient](const ApiAnswer& answer) {
        if (answer.kind == ApiAnswer::Good)
            onOk({recipient});
        else
            onFail({recipient});
    };
    callApi("messages.post", Value::record({{"uid", recipient}, {"message", text}}), onAnswer);
}

void MMMNetwork::onOrderPaid(double price, const std::string& productId) {
    const int roundedPriceInCents = int(std::ceil(price)) * 100;
    KontagentApiWrapperMobile::instance().api.trackRevenue(PellSocApi::KT_network_user_id(), roundedPriceInCents,
                                                           Value::record({{"type", "direct"}, {"subtype1", productId}}));
}

} // namespace hollyfen
