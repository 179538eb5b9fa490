#include "social/networks/SocApiNetwork.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "base/NetworkEvent.h"
#include "runtime/data/Digest.h"
#include "runtime/data/Utf8.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "social/WallPostImageType.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>
#include <fmt/ranges.h>

namespace hollyfen {
namespace {

constexpr std::size_t lengthOfInvitationTag = 16;

std::string textOf(const rt::Value& value) {
    if (value.isNull()) return "null";
    if (value.isBoolean()) return value.boolean() ? "true" : "false";
    if (!value.isList()) return value.text();
    std::vector<std::string> items;
    for (const rt::Value& item : value.items()) items.push_back(textOf(item));
    return fmt::format("{}", fmt::join(items, ","));
}

} // namespace

void SocApiNetwork::start() { PellSocApi::GLOBAL_DISPATCHER().dispatch(NetworkEvent::API_READY); }

// -- the signature

// The game signs its requests, which proves that they come from the game. Returns the text from which the signature is
// calculated. It contains all parameters of the request in alphabetical order. For example, the parameters b = 2 and a = 1 become
// "a=1b=2".
std::string SocApiNetwork::textToSign(const rt::Value& params) {
    std::vector<std::string> pairs;
    for (const auto& [name, value] : params.members())
        if (!value.isAbsent()) pairs.push_back(name + "=" + textOf(value)); // absent values are not part of the request
    std::ranges::sort(pairs, rt::utf8::lessUtf16); // the social network checks the signature with the same order
    return fmt::format("{}", fmt::join(pairs, ""));
}

void SocApiNetwork::sigIt(rt::Value params) const {
    const std::string key = PellSocApi::auth_key.empty() ? "null" : PellSocApi::auth_key;
    params.set("sig", rt::md5(textToSign(params) + key)); // also changes the caller's record
}

// -- orders

bool SocApiNetwork::checkInternetConnection() const {
    return NetworkChecker::getInstance().networkAvailable(); // if there is no connection, also shows a message
}

// Called when the player wants to buy something for real money, for example gold. Lets the player pay in the app store. Calls
// `paid` after the payment, or `failed` if the purchase has failed.
void SocApiNetwork::showPaymentOrOrderBox(double price, int /*count*/, const std::string& itemName, const std::string& itemType,
                                          OrderCallback paid, OrderCallback failed) {
    // If the purchase cannot start, call neither `paid` nor `failed`.
    if (isOrderOpen_ && allowsOnlyOneOrder()) return;
    if (!checkInternetConnection()) return LevelLoadingPanel::getInstance().hideWithoutCook(); // hides the spinner

    isOrderOpen_ = true; // until the purchase has ended
    const rt::Value order = rt::Value::record({{"itemName", itemName}, {"itemType", itemType}});

    // The player can change to another social network during the purchase. Then this object is destroyed, and `adapter` becomes
    // null. The caller must still get the result.
    const rt::Weak<SocApiNetwork> adapter(this);

    // Start the purchase. The first function is called after the payment, the second function after a failure.
    InAppPurchaseManger::buy(
        order,
        [=](const std::string& productId) {
            if (adapter) adapter->isOrderOpen_ = false;
            paid(order);
            if (adapter) adapter->onOrderPaid(price, productId); // only for the statistics
        },
        [=](const std::string& error) {
            if (adapter) {
                adapter->isOrderOpen_ = false;
                adapter->onOrderFailed(error); // only for the log
            }
            failed(order);
        });
}

// -- helper functions for the subclasses

void SocApiNetwork::trackInvitationToNonPlayers() const {
    UserIds invited;
    for (const SocApiUserPtr& user : FriendsManager::instance().notInAppFriends()) invited.push_back(user->network_id);
    trackInvitation(invited);
}

void SocApiNetwork::trackInvitation(const UserIds& invited) const {
    KontagentApiWrapperMobile::instance().api.trackInviteSent(PellSocApi::KT_network_user_id(), commaSeparated(invited),
                                                              rt::md5(getUserNetworkId()).substr(0, lengthOfInvitationTag));
}

std::string SocApiNetwork::trackingTag(const std::string& message, const std::string& userId) {
    return rt::md5(message + userId);
}

void SocApiNetwork::trackPost(const std::string& tag) {
    KontagentApiWrapperMobile::instance().api.trackStreamPost(PellSocApi::KT_network_user_id(), tag, "stream");
}

std::string SocApiNetwork::wallPostPictureUrl(const WallPostImageType* image, const char* ending, const std::string& folder) {
    return Connection::POSTS_IMAGES_URL + folder + (image ? image->fileName : "") + ending;
}

std::string SocApiNetwork::commaSeparated(const UserIds& ids) { return fmt::format("{}", fmt::join(ids, ",")); }

} // namespace hollyfen
