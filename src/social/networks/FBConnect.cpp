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

constexpr int maxProfileAttempts = 4;
constexpr double dimmedMilliseconds = 5000;
constexpr const char* loginEvents[] = {FacebookModule::LOGGED_IN, FacebookModule::LOGGED_OUT, FacebookModule::LOGIN_CANCELED,
                                       FacebookModule::LOGIN_FAILED};

std::unique_ptr<rt::CallbackOwner> loginCallbackOwner; // of the newest login

void dimLoginButton() {
    MobileNetworkingManager::isConnectButtonDimmed = true;
    Display::getInstance().updateSocNetworkPanelState();
}

// Shows the login button as usual again: dimmed if the player is logged in, otherwise bright.
void showRealLoginState() {
    MobileNetworkingManager::isConnectButtonDimmed = false;
    Display::getInstance().updateSocNetworkPanelState();
}

// Called when the player is logged in to Facebook, but the game may still be loading their data. Dims the login button for five
// seconds. Then the button shows the real state again.
void showPlayerAsLoggedIn() {
    dimLoginButton();

    // If this function is called again during the five seconds, they start again.
    static rt::TimerId endTimer = 0;
    rt::timers().cancel(endTimer);
    endTimer = rt::timers().afterMilliseconds(dimmedMilliseconds, rt::permanentCallbackOwner(), &showRealLoginState);
}

// Called at the beginning of each login to Facebook. Returns the device's Facebook module, which handles the login. Returns null
// if the device has no such module.
FacebookModule* prepareFacebookForLogin() {
    // Replace the owner of the callbacks. This cancels the callbacks of the previous login.
    loginCallbackOwner = std::make_unique<rt::CallbackOwner>();

    // Tell the module which game the player logs in to.
    FacebookModule& facebook = FacebookModule::instance();
    if (!facebook.isSupported()) return nullptr;
    facebook.init(FBMNetwork::APP_ID);

    // When the player has completed a dialog of Facebook, for example an invitation, they are logged in to Facebook. Show this at
    // the login button.
    facebook.on(FacebookModule::DIALOG_FINISHED, loginCallbackOwner.get(), &showPlayerAsLoggedIn);
    return &facebook;
}

void stopListeningToLoginEvents(FacebookModule& facebook) {
    for (const char* const type : loginEvents) facebook.off(type, loginCallbackOwner.get());
}

void rememberLogin() {
    for (const char* const flag : {"fb_login", "fb_login_coints"})
        SharedManager::setSetting(SharedManager::KEY_COOKIES, flag, true);
    if (SharedManager::getSetting(SharedManager::KEY_LAST_SN_CONNECT, "sn").text() != PellSocApi::FBMOBILE)
        FacebookPermissionManager::getInstance().updatePermission(FacebookPermissionManager::PUBLISH_ACTIONS);
}

} // namespace

void FBConnect::resumeSession(LoginCallback done) {
    const FacebookModule* const facebook = prepareFacebookForLogin();
    if (!facebook) return done(LoginOutcome::Aborted);
    if (!facebook->isAuthenticated()) return done(LoginOutcome::Refused);
    requestOwnProfile(done, maxProfileAttempts);
}

// Called when the player wants to log in to Facebook. Calls `done` with the result of the login.
void FBConnect::connect(LoginCallback done) {
    FacebookModule* const facebook = prepareFacebookForLogin();
    if (!facebook) return done(LoginOutcome::Aborted); // this device has no Facebook module

    // If the player is still logged in to Facebook, no new login is needed.
    if (facebook->isAuthenticated()) return finishLogin(done);

    // The module reports the result of the login as one of the events in `loginEvents`. Only listen to the first event.
    const auto onLoginEvent = [facebook, done](rt::Event& event) {
        stopListeningToLoginEvents(*facebook);
        onLoginEnded(*facebook, event, done);
    };
    for (const char* const type : loginEvents) facebook->on(type, loginCallbackOwner.get(), onLoginEvent);

    // Start the login. Facebook asks the player for access to the profile and to the list of friends.
    Log::i("doFBConnect:: Try to connect");
    facebook->login("public_profile,user_friends");
}

// Called when the player has logged in to Facebook, or when this has failed. Calls `done` with the result. `event`: the event
// with which the device's Facebook module has reported the result.
void FBConnect::onLoginEnded(const FacebookModule& facebook, const rt::Event& event, const LoginCallback& done) {
    const bool isLoggedIn = event.type == FacebookModule::LOGGED_IN && facebook.isAuthenticated();
    if (isLoggedIn) {
        showPlayerAsLoggedIn(); // dims the login button
        // Load what the player allows the game to do on Facebook, for example to publish posts.
        FacebookPermissionManager::getInstance().updateSessionPermission();
        return finishLogin(done);
    }

    // The login has failed. If the module itself has failed, tell the player that there is no connection.
    Log::w("doFBConnect::", event.type, event.data);
    const bool hasModuleFailed = event.type == FacebookModule::LOGIN_FAILED;
    if (hasModuleFailed) {
        NetworkChecker::showNoNetwork();
        return done(LoginOutcome::Aborted);
    }
    done(LoginOutcome::Refused); // the player has cancelled the login, or Facebook has rejected it
}

// The last step of connect(), when the player is logged in to Facebook. Loads the player's profile, and then calls `done`.
void FBConnect::finishLogin(const LoginCallback& done) {
    Log::i("FB Connected");
    rememberLogin(); // may also ask the player for the permission to publish posts
    requestOwnProfile(done, maxProfileAttempts);
}

// Called when the player is logged in to Facebook. Loads the player's profile, and then calls `done` with one of these results:
// - LoggedIn: the profile is loaded.
// - Refused: Facebook has ended the login, so the player must log in again.
// - Unknown: the player is still logged in, but Facebook has not sent the profile.
//
// `triesLeft`: how often the request may be sent, including this time.
void FBConnect::requestOwnProfile(const LoginCallback& done, int triesLeft) {
    // Called if the request has failed. Sends it again if the player is still logged in.
    const auto failed = [done, triesLeft](const std::string& reason) {
        Log::w("facebookGraphRequest failed:", reason);
        const bool isOpen = FacebookModule::instance().isAuthenticated(); // true: the player is still logged in
        if (isOpen && triesLeft > 1) return requestOwnProfile(done, triesLeft - 1);
        done(isOpen ? LoginOutcome::Unknown : LoginOutcome::Refused);
    };

    // Called when Facebook has answered. Stores the profile.
    const auto answered = [done, failed](const rt::Value& answer) {
        if (answer["id"].text().empty()) return failed("the profile contains no id");
        Log::i("facebookGraphRequest '/me' id:", answer["id"].text());
        profile = answer;
        done(LoginOutcome::LoggedIn);
    };

    // Send the request. Facebook's response goes to `answered` or `failed`. Both functions belong to the object
    // `loginCallbackOwner`, and are only called as long as this object exists. Each new login replaces this object. So a response
    // for an old login is ignored.
    FacebookModule::instance().graphRequest("/me", "GET", {}, {loginCallbackOwner.get(), answered},
                                            {loginCallbackOwner.get(), failed});
}

} // namespace hollyfen
