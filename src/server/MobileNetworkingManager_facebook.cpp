#include "server/MobileNetworkingManager.h"

#include "app/Display.h"
#include "base/SharedManager.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "runtime/anim/Timers.h"
#include "social/PellSocApi.h"
#include "social/mail/FacebookPermissionManager.h"
#include "social/networks/FBMNetwork.h"
#include "social/networks/FacebookModule.h"
#include "toolkit/windows/NotificationToaster.h"

namespace hollyfen {
namespace {

constexpr int profileRequests = 4;
constexpr double dimTime = 5000; // milliseconds
constexpr const char* loginEvents[] = {FacebookModule::LOGGED_IN, FacebookModule::LOGGED_OUT, FacebookModule::LOGIN_CANCELED,
                                       FacebookModule::LOGIN_FAILED};

rt::Owner hearingDialogs;

// While the module has the player, the button must not invite a second login.
void dimConnectButton() {
    static rt::TimerId end = 0;
    static constexpr auto dim = [](bool on) {
        MobileNetworkingManager::isConnectDimmed = on;
        Display::getInstance().updateSocNetworkPanelState();
    };
    dim(true);
    rt::timers().cancel(end);
    end = rt::timers().after(dimTime, rt::forever(), [] { dim(false); });
}

} // namespace

void MobileNetworkingManager::doFBConnect() {
    Log::i("[MobileNetworkingManager] doFBConnect");
    FacebookModule& facebook = FacebookModule::instance();
    if (!facebook.isSupported()) return onFBConnected(false);
    facebook.init(FBMNetwork::APP_ID);
    facebook.off(FacebookModule::DIALOG_FINISHED, &hearingDialogs);
    facebook.on(FacebookModule::DIALOG_FINISHED, &hearingDialogs, [] { dimConnectButton(); });
    if (facebook.isAuthenticated()) return onFBConnected(true);

    for (const char* const type : loginEvents)
        facebook.on(type, login.get(), [&facebook](rt::Event& event) {
            for (const char* const each : loginEvents) facebook.off(each, login.get());
            const bool success = event.type == FacebookModule::LOGGED_IN;
            if (success) {
                dimConnectButton();
                FacebookPermissionManager::getInstance().updateSessionPermission();
            } else {
                Log::w("doFBConnect::", event.type, event.data);
            }
            onFBConnected(success);
        });
    Log::i("doFBConnect:: Try to connect");
    facebook.login("public_profile,user_friends");
}

void MobileNetworkingManager::onFBConnected(bool success) {
    if (!success || !FacebookModule::instance().isAuthenticated()) {
        Log::w("[MenuPanel] ERROR onFBConnected");
        return goOffline();
    }
    for (const char* const flag : {"fb_login", "fb_login_coints"})
        SharedManager::setSetting(SharedManager::KEY_COOKIES, flag, true);
    if (SharedManager::getSetting(SharedManager::KEY_LAST_SN_CONNECT, "sn").text() != PellSocApi::FBMOBILE)
        FacebookPermissionManager::getInstance().updatePermission(FacebookPermissionManager::PUBLISH_ACTIONS);
    Log::i("FB Connected");
    rememberNetwork(PellSocApi::FBMOBILE);
    requestMe(profileRequests);
}

// Only the newest login hears its answer.
void MobileNetworkingManager::requestMe(int triesLeft) {
    const auto failed = [triesLeft](const std::string& reason) {
        Log::w("facebookGraphRequest failed:", reason);
        if (triesLeft > 1) return requestMe(triesLeft - 1);
        goOffline();
        unlockGame();
    };
    const auto answered = [failed](const rt::Value& profile) {
        if (profile["id"].text().empty()) return failed("a profile without an id");
        Log::i("facebookGraphRequest '/me' id:", profile["id"].text());
        onNetworkSwitchDone(PellSocApi::FBMOBILE, profile);
        NotificationToaster::getInstance().show(LangManager::get("login_successful_fb"));
    };
    FacebookModule::instance().graphRequest("/me", "GET", {}, {login.get(), answered}, {login.get(), failed});
}

} // namespace hollyfen
