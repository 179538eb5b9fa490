#include "analytics/notifications/APN.h"

#include "analytics/Collectors.h"
#include "analytics/KontagentApiWrapperMobile.h"
#include "app/Main.h"
#include "base/SharedManager.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "runtime/device/Device.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "social/PellSocApi.h"

#include <cmath>

namespace hollyfen {
namespace {

using rt::Value;
using rt::devices::PushNotifications;

bool& isTokenOnServer = APN::isInited; // a clearer name for this variable

struct PushListener : rt::CallbackOwner {
    void onToken(rt::Event& event) {
        APN::token = event.data.text();
        APN::sendPushToken();
    }
    void onRefused() { Log::w("[APN] The player does not allow push notifications"); }
    void onNotificationOpened(rt::Event& event) {
        if (const std::string id = event.data["id"].text(); !id.empty())
            KontagentApiWrapperMobile::instance().trackEvent("push_new_click/" + id);
    }
};

// Returns the player's data for the server that sends push notifications. This server has chosen the names of the members.
Value playerInfo() {
    const bool isGuest = PellSocApi::isNO(); // a guest is a player without a login
    Value player = Value::record();

    // Add the ids, the language and the time zone of the device.
    Connection::setIDs(player);
    player.set("ln", LangManager::getLanguageOfPriority());
    player.set("isint", 1);                                                 // this is the international edition of the game
    player.set("tz", int(std::floor(-rt::timeZoneMinutes() / 60.0 + 0.5))); // UTC minus local time, in full hours

    // Add the player's social network, their id there, and their level.
    player.set("snname", PellSocApi::network());
    player.set("uid", isGuest ? "1" : PellSocApi::network_user_id());
    player.set("l", Main::player.level());
    player.set("device", "android");

    // Add the player's name from the device's game services, if the player has signed in there.
    if (const auto& services = MobileNetworkingManager::gameService; services && services->authenticated)
        player.set("name", services->playerName);

    // If the player's profile on the social network has loaded, add data from the profile. Its name replaces the name above.
    if (const auto& profile = Main::player.socData; !isGuest && profile && !profile->first_name.empty()) {
        player.set("name", profile->first_name);
        player.set("sex", profile->sex);
        player.set("birthday", profile->birthDate);
    }
    return player;
}

} // namespace

// Sends the player's data to the server that sends push notifications. The most important part is the push token, which
// identifies the device. Called when the token has arrived, after a login, and when the game has loaded the server's address.
void APN::sendPushToken() {
    if (Connection::PUSH_TOKEN_URL.empty()) return; // the address is not loaded yet

    // Send the player's data, and the token if it has already arrived.
    Value fields = playerInfo();
    if (!token.empty()) fields.set("token", token);
    rt::http().send(collectors::createRequest(Connection::PUSH_TOKEN_URL, fields), rt::permanentCallbackOwner(),
                    [sent = token](const rt::HttpResult& result) {
                        // Called when the request has ended. Remember whether the server has the token.
                        if (!result.ok) {
                            Log::w("[APN] sendPushToken :: failed with", result.status);
                            isTokenOnServer = false;
                        } else if (sent.empty()) {
                            Log::i("[APN] sendPushToken :: sent without a token");
                        } else {
                            SharedManager::setSetting(SharedManager::KEY_COOKIES, "pushtoken", sent);
                            isTokenOnServer = true;
                        }
                    });
}

// Asks the device for a push token. Our servers need this token to send notifications to the device. When the token arrives, the
// game sends it to our servers.
void APN::subscribe() {
    // If the game already has a token, or if the device has no push notifications, there is nothing to ask for.
    PushNotifications& push = *rt::device().pushNotifications;
    const bool hasToken = !token.empty();
    if (hasToken || !push.supported()) return;

    // Listen for the device's answer, and for taps on notifications.
    static PushListener listener; // exists until the game ends
    push.on(PushNotifications::TOKEN_RECEIVED, &listener, &PushListener::onToken);
    push.on(PushNotifications::TOKEN_REFUSED, &listener, &PushListener::onRefused);
    push.on(PushNotifications::OPENED, &listener, &PushListener::onNotificationOpened);

    // Ask for the token.
    push.requestToken(collectors::analyticsSettings()["push_sender"].text());
}

} // namespace hollyfen
