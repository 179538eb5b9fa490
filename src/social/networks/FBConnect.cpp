#include "social/networks/FBConnect.h"

#include "app/Display.h"
#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "runtime/anim/Timers.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "social/PellSocApi.h"
#include "social/mail/FacebookPermissionManager.h"
#include "social/networks/FBMNetwork.h"
#include "social/networks/FacebookModule.h"

#include <memory>

namespace hollyfen {
namespace {

constexpr int profileAttempts = 4;
constexpr double dimTime = 5000; // milliseconds
constexpr const char* loginEvents[] = {FacebookModule::LOGGED_IN, FacebookModule::LOGGED_OUT, FacebookModule::LOGIN_CANCELED,
                                       FacebookModule::LOGIN_FAILED};

rt::Owner dialogListener;
std::unique_ptr<rt::Owner> loginCallbackOwner; // of the newest login

// Dims the login button for some seconds after a login or a Facebook dialog, so that the player does not start a second login.
void dimConnectButton() {
    static rt::TimerId endTimer = 0;
    static constexpr auto setDimmed = [](bool on) {
        MobileNetworkingManager::isConnectButtonDimmed = on;
        Display::getInstance().updateSocNetworkPanelState();
    };
    setDimmed(true);
    rt::timers().cancel(endTimer);
    endTimer = rt::timers().afterMilliseconds(dimTime, rt::permanentOwner(), [] { setDimmed(false); });
}

// Cancels the callbacks of the previous login and prepares the device's Facebook module for a new login. Returns null if the
// device has no such module.
FacebookModule* prepareLogin() {
    loginCallbackOwner = std::make_unique<rt::Owner>();
    FacebookModule& facebook = FacebookModule::instance();
    if (!facebook.isSupported()) return nullptr;
    facebook.init(FBMNetwork::APP_ID);
    // Also dim the login button after each Facebook dialog, so that the player does not start a second login by mistake.
    facebook.off(FacebookModule::DIALOG_FINISHED, &dialogListener);
    facebook.on(FacebookModule::DIALOG_FINISHED, &dialogListener, [] { dimConnectButton(); });
    return &facebook;
}

void rememberLogin() {
    for (const char* const flag : {"fb_login", "fb_login_coints"})
        SharedManager::setSetting(SharedManager::KEY_COOKIES, flag, true);
    if (SharedManager::getSetting(SharedManager::KEY_LAST_SN_CONNECT, "sn").text() != PellSocApi::FBMOBILE)
        FacebookPermissionManager::getInstance().updatePermission(FacebookPermissionManager::PUBLISH_ACTIONS);
}

} // namespace

void FBConnect::resumeSession(LoginCallback done) {
    const FacebookModule* const facebook = prepareLogin();
    if (!facebook) return done(LoginOutcome::Aborted);
    if (!facebook->isAuthenticated()) return done(LoginOutcome::Refused);
    requestOwnProfile(done, profileAttempts);
}

void FBConnect::connect(LoginCallback done) {
    FacebookModule* const facebook = prepareLogin();
    if (!facebook) return done(LoginOutcome::Aborted);
    const auto loggedIn = [done] {
        Log::i("FB Connected");
        rememberLogin();
        requestOwnProfile(done, profileAttempts);
    };
    if (facebook->isAuthenticated()) return loggedIn();
    const auto onLoginEvent = [facebook, loggedIn, done](rt::Event& event) {
        for (const char* const type : loginEvents) facebook->off(type, loginCallbackOwner.get()); // handle only the first event
        if (event.type == FacebookModule::LOGGED_IN && facebook->isAuthenticated()) {
            dimConnectButton();
            FacebookPermissionManager::getInstance().updateSessionPermission();
            return loggedIn();
        }
        Log::w("doFBConnect::", event.type, event.data);
        const bool hasModuleFailed = event.type == FacebookModule::LOGIN_FAILED;
        if (hasModuleFailed) {
            NetworkChecker::showNoNetwork();
            return done(LoginOutcome::Aborted);
        }
        done(LoginOutcome::Refused); // the player has cancelled the login, or Facebook has rejected it
    };
    for (const char* const type : loginEvents) facebook->on(type, loginCallbackOwner.get(), onLoginEvent);
    Log::i("doFBConnect:: Try to connect");
    facebook->login("public_profile,user_friends");
}

void FBConnect::requestOwnProfile(const LoginCallback& done, int triesLeft) {
    const auto failed = [done, triesLeft](const std::string& reason) {
        Log::w("facebookGraphRequest failed:", reason);
        // If Facebook has ended the session, isAuthenticated() already returns false.
        const bool isOpen = FacebookModule::instance().isAuthenticated();
        if (isOpen && triesLeft > 1) return requestOwnProfile(done, triesLeft - 1);
        done(isOpen ? LoginOutcome::Unknown : LoginOutcome::Refused);
    };
    const auto answered = [done, failed](const rt::Value& answer) {
        if (answer["id"].text().empty()) return failed("the profile contains no id");
        Log::i("facebookGraphRequest '/me' id:", answer["id"].text());
        profile = answer;
        done(LoginOutcome::LoggedIn);
    };
    FacebookModule::instance().graphRequest("/me", "GET", {}, {loginCallbackOwner.get(), answered},
                                            {loginCallbackOwner.get(), failed});
}

} // namespace hollyfen
