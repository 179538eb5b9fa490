#include "server/MobileNetworkingManager.h"

#include "analytics/notifications/APN.h"
#include "app/Display.h"
#include "app/Main.h"
#include "base/SharedManager.h"
#include "base/TimeoutUtil.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "data/Actions.h"
#include "data/AmuletData.h"
#include "data/LocationList.h"
#include "data/UserBoosters.h"
#include "data/UserLock.h"
#include "data/Userlevels.h"
#include "map/MainPanel.h"
#include "minesweeper/MinerManager.h"
#include "notices/StartWindowsManager.h"
#include "notices/SyncDialog.h"
#include "quests/QuestManager.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "server/ServerLoader.h"
#include "server/TemporarySave.h"
#include "server/UnreportedWin.h"
#include "shop/BuySeedsPopupMobile.h"
#include "shop/ShopDialogMobile.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "shop/wheel/WheelOfFortuneManager.h"
#include "social/FriendsLoader.h"
#include "social/FriendsLock.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "social/mail/GiftManager.h"
#include "social/mail/PostingManager.h"
#include "social/mail/UserMail.h"
#include "social/networks/FBConnect.h"
#include "social/networks/FacebookModule.h"
#include "social/networks/MMConnect.h"
#include "social/networks/OKConnect.h"
#include "social/networks/VKConnect.h"
#include "social/networks/WebLogin.h"
#include "toolkit/Root3d.h"
#include "toolkit/WebBrowser.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/NotificationToaster.h"

#include <algorithm>

namespace hollyfen {
namespace {

// How the player logs in. Each function starts the next step, which often has to wait for a server's answer:
//
//   connectTo             blocks the game until the last step
//   logIn                 logs the player in to the social network. If this fails, the player keeps the current save
//   onNetworkSwitchDone   opens the save that belongs to this social network
//   loadPlayer            loads the player's profile and friends
//   onSocApiInited        asks the save server whether the account gets the guest's progress
//   loadProgress          logs the player in to the game server, which then sends the account's data
//   unlockGame            lets the player continue
//
// At the start of the game and after a lost connection, the social network is already the current one. `onSessionRestored` then
// replaces `onNetworkSwitchDone`, and ends the login if the account's data is already loaded.
//
// A logout starts at `onNetworkSwitchDone`, and continues like a login.

constexpr double authRetryInterval = 60; // seconds between two attempts to repeat a failed login to the game server
// Milliseconds between login attempts while the social network does not respond.
constexpr double minLoginRetryDelay = 10'000, maxLoginRetryDelay = 300'000;

// True if the player's data must be loaded, because the game has just started, or because the player has switched to a different
// social network. Becomes false in `showStoredProgress`.
bool mustLoadPlayerData = false;
double loginRetryDelay = minLoginRetryDelay;
rt::TimerId loginRetryTimer = 0;

struct SocialNetworkConnector {
    const char* network;
    const char* logName;
    void (*resume)(LoginCallback);  // continues the last session without showing a login page
    void (*connect)(LoginCallback); // may also show the login page
    rt::Value (*startParams)();
};
rt::Value sessionParams(const std::string& key) { return rt::Value::record({{"auth_key", key}}); }
constexpr SocialNetworkConnector connectors[] = {
    {PellSocApi::FBMOBILE, "onFBConnected", &FBConnect::resumeSession, &FBConnect::connect, [] { return FBConnect::profile; }},
    {PellSocApi::VKMOBILE, "onVKConnected", &VKConnect::resumeSession, &VKConnect::connect, [] { return rt::Value(); }},
    {PellSocApi::OKMOBILE, "onOKConnected", &OKConnect::resumeSession, &OKConnect::connect,
     [] { return sessionParams(OKConnect::auth_key); }},
    {PellSocApi::MMMOBILE, "onMMConnected", &MMConnect::resumeSession, &MMConnect::connect,
     [] { return sessionParams(MMConnect::auth_key); }},
};
const SocialNetworkConnector& connectorOf(const std::string& network) {
    return *std::ranges::find(connectors, network, &SocialNetworkConnector::network);
}

// Returns the social network that the player has used last. After a logout, this is "no". Empty: the player has never logged in.
std::string lastNetwork() { return SharedManager::getSetting(SharedManager::KEY_LAST_SN_CONNECT, "sn").text(); }
bool hasNeverLoggedInToNetwork() { return lastNetwork().empty(); }

// Returns true if the player has won a level, but the game has not reported the win to the server yet.
bool hasUnreportedWin(const std::string& network) {
    return Connection::load(network)[std::string_view(UnreportedWin::KEY_IN_SAVE)].exists();
}

// Facebook's login belongs to the whole device, so a different player can log in to Facebook while the game is running. Returns
// true if this has happened while the previous player was in a level, or before the game has reported their last win.
bool hasOtherPlayerLoggedInDuringLevel(const std::string& network, LoginOutcome outcome) {
    const bool wasOnFacebook = PellSocApi::isFb();
    const bool isOnFacebook = network == PellSocApi::FBMOBILE && outcome == LoginOutcome::LoggedIn;
    const std::string player = FBConnect::profile["id"].text(), previousPlayer = Connection::ownerIdOfSave(network);
    const bool isDifferentPlayer = !previousPlayer.empty() && player != previousPlayer;
    const bool isLevelUnfinished = MobileNetworkingManager::isPlaying() || hasUnreportedWin(network);
    return wasOnFacebook && isOnFacebook && isDifferentPlayer && isLevelUnfinished;
}

// Returns true for the code of a social network, and for "no", the code for playing without one.
bool isSocialNetworkCode(const std::string& text) { return PellSocApi::getNetworkNameByKey(text) == text; }

// From now on, the game uses the save for this social network. The next login also loads the player's data.
void useSaveOf(const std::string& network) {
    PellSocApi::setNetwork(network);
    mustLoadPlayerData = true;
}

// Replaces the player's data in memory with the data from the current save.
void reloadDataFromSave() { Connection::clearUserData(PellSocApi::network()); }

// Opens the save of the player who has just logged in. Otherwise this player could spend the previous player's gold until the new
// data has loaded.
void openSaveOfLoggedInPlayer() {
    Connection::ensureOwnSaveIsOpen();
    reloadDataFromSave();
}

// Shows the progress that is stored on this device for the player who has just logged in or out.
void showStoredProgress() {
    mustLoadPlayerData = false;
    Connection::openSaveOfCurrentAccount(); // the device may still use the save of another player
    reloadDataFromSave();
    if (Connection::IS_QUESTS_ENABLE) Connection::questsSynchronize(); // loads the quests from the save
}

// Returns true if the game already has the progress that the game server has stored for the logged-in player.
bool isProgressLoaded() {
    const rt::Value save = Connection::load();
    const bool isOwnSave = save["user"]["uid"].text() == Connection::getUserID(); // false: another player has logged in
    const bool hasServerSentProgress = !TemporarySave::isTemporary(save);
    return !mustLoadPlayerData && hasServerSentProgress && isOwnSave;
}

// Calls `call` after two seconds, even if the player presses the back key in the meantime.
void callAfterTwoSeconds(std::function<void()> call) {
    constexpr int frames = 2 * TimeoutUtil::BASE_FPS;
    TimeoutUtil::callAfterFrames(rt::permanentCallbackOwner(), frames, std::move(call), TimeoutUtil::Cancellable::No);
}

void registerForPushMessages() {
    if (APN::isInited)
        APN::sendPushToken();
    else
        APN::subscribe();
}

void continueAsGuest() { MobileNetworkingManager::connectTo(PellSocApi::NO); }

// Must be called after a logout. Otherwise the next login would continue the same session.
void deleteSession(const std::string& network) {
    WebLogin::deleteStoredLogin(network);
    if (network != PellSocApi::FBMOBILE) return;
    Log::i("Logout Facebook");
    FacebookModule::instance().logout();
}

} // namespace

// -- at the start of the game

// Called at the start of the game, before the login. If the player was logged in to a social network when the game was closed,
// opens the save for this network. So they see their progress at once, even without a connection.
void MobileNetworkingManager::goOfflineWithSoc() {
    // Find the social network of the last login. "NO" means that the player was a guest, which is a player without a login.
    const std::string network = PellSocApi::getNetworkNameByKey(lastNetwork());
    const bool wasGuest = network == PellSocApi::NO;
    if (wasGuest) return; // there is no such save to open

    // If a start parameter has selected a social network, the save for this network is already open.
    const bool isNetworkSelected = !PellSocApi::isNO();
    if (isNetworkSelected) return;

    // Open the save.
    Log::i("goOfflineWithSoc::", network);
    useSaveOf(network);
    updateLoginHistory(); // remembers that the player has an account
}

// Called at the start of the game, when the menu opens. If the player was logged in to a social network when the game was closed,
// logs them in again.
void MobileNetworkingManager::tryToRestoreLastSession() {
    if (hasNeverLoggedInToNetwork()) return;

    const std::string network = PellSocApi::network();
    Log::i("[MobileNetworkingManager] tryToRestoreLastSession ::", network);

    const bool hasLoggedOut = network == PellSocApi::NO;
    if (hasLoggedOut)
        continueAsGuest();
    else
        restoreSession(network);
}

// The player was logged in to the social network `network` when the game was closed. Logs them in again.
void MobileNetworkingManager::restoreSession(const std::string& network) {
    updateAmuletTimes();                     // some amulets may have expired since the game was closed
    InAppPurchaseManger::startStoreModule(); // starts the store in which the player can buy gold
    enableLoginAfterOutages();               // logs the player in again whenever the internet connection returns
    connectTo(network);                      // starts the login
}

// From now on, the game logs the player in again after an outage. Only the first call has an effect.
void MobileNetworkingManager::enableLoginAfterOutages() {
    static bool isListening = false;
    if (isListening) return;
    isListening = true;
    Log::i("addListener tryRestoreSocSession");

    // When a lost internet connection returns, log the player in to the social network again, for example to Facebook.
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, rt::permanentCallbackOwner(), [] {
        if (!NetworkChecker::isOnline()) return;
        Log::i("try restore session. Net Available");

        // The player may have played without a connection. So first send their progress.
        Connection::sendSaveToMobServer(PellSocApi::network()); // to the save server
        Connection::syncPlayerData();                           // to the game server

        loginRetryDelay = minLoginRetryDelay; // time until the next attempt if the social network does not respond
        logInToNetworkAgain();
    });

    // The login to our own game server can fail even if the internet connection works. If it has failed, try again once a minute,
    // but not while the player is waiting for another login or is in a level.
    rt::clock().everySeconds(authRetryInterval, rt::permanentCallbackOwner(), [] {
        if (!isPlayerWaiting && !isPlaying()) Connection::retryFailedAuth();
    });
}

// -- the login to the social network

// Called when the player taps the button for a login or logout, and at the start of the game. Logs the player in to the social
// network, or logs them out if `network` is "no".
//
// The player must wait until `unlockGame` is called. This happens at the end of each login or logout, successful or not.
void MobileNetworkingManager::connectTo(const std::string& network, bool showLoader, bool blockTouch) {
    Log::i("connectTo::", network);
    if (!isSocialNetworkCode(network)) return; // there is no such social network

    // Let the player wait.
    isPlayerWaiting = true;
    if (blockTouch) Root3d::instance->setTouchable(false);              // the player cannot tap anything
    if (showLoader) LevelLoadingPanel::getInstance().showWithoutCook(); // the spinner

    if (network == PellSocApi::NO)
        goOffline(); // logs the player out
    else
        logInIfOnline(network);
}

// Logs the player in to the social network. Without an internet connection, the player continues with the current save.
void MobileNetworkingManager::logInIfOnline(const std::string& network) {
    if (NetworkChecker::isOnline()) return tryToLogIn(network);
    Log::i("continueConnection:: no network available");
    continueWithCurrentSave();
}

// Logs the player in to the social network. If the login cannot even start, the player does not have to wait for it any more.
void MobileNetworkingManager::tryToLogIn(const std::string& network) {
    Log::i("continueConnection:: network is available, connecting to network:", network);
    try {
        logIn(network);
    } catch (const std::exception& error) {
        Log::e("connectTo:: error", error);
        unlockGame();
    }
}

// Logs the player in to the social network `network`. Calls `onLoginEnded` when the login has ended, successful or not.
void MobileNetworkingManager::logIn(const std::string& network) {
    // Stop an earlier login. Its callbacks belong to the old `runningLogin`, so they are not called any more.
    rt::timers().cancel(loginRetryTimer);
    runningLogin = std::make_unique<rt::CallbackOwner>();

    const bool wasLoggedIn = network == PellSocApi::network();
    if (!wasLoggedIn) return openLoginPage(network);

    // The player has used this social network before. Ask it to continue the last session, which usually needs no login page.
    const auto onSessionChecked = [network](LoginOutcome outcome) {
        const bool needsLoginPage = outcome == LoginOutcome::Refused;
        if (!needsLoginPage)
            onLoginEnded(network, outcome);
        else if (isPlaying())
            onLoginEnded(network, LoginOutcome::Unknown); // the page would disturb the level, so the game tries again later
        else
            openLoginPage(network);
    };
    connectorOf(network).resume(OwnedCallback<LoginOutcome>(runningLogin.get(), onSessionChecked));
}

// Opens the page on which the player logs in to the social network `network`. Calls `onLoginEnded` when the login has ended.
void MobileNetworkingManager::openLoginPage(const std::string& network) {
    const auto onEnded = [network](LoginOutcome outcome) { onLoginEnded(network, outcome); };
    connectorOf(network).connect(OwnedCallback<LoginOutcome>(runningLogin.get(), onEnded));
}

// Called when the game has tried to log the player in to the social network `network`. Either the player has chosen this network,
// or the game has repeated the last login, for example after a lost connection. `outcome` says whether the login was successful.
void MobileNetworkingManager::onLoginEnded(const std::string& network, LoginOutcome outcome) {
    const SocialNetworkConnector& connector = connectorOf(network);
    const bool isLoggedIn = outcome == LoginOutcome::LoggedIn;
    Log::i(fmt::format("MobileNetworkingManager.{}: success={}", connector.logName, isLoggedIn));
    runningLogin.reset(); // null means that no login is running

    // Facebook's login belongs to the whole device, so somebody else can log in to Facebook during a level. Let the previous
    // player finish the level first.
    if (hasOtherPlayerLoggedInDuringLevel(network, outcome)) return postponeLogin();

    const bool hasChosenNewNetwork = network != PellSocApi::network();
    if (hasChosenNewNetwork)
        onNewNetworkLoginEnded(network, outcome); // if the login was successful, opens the save for the new network
    else if (isLoggedIn)
        continueSession(network); // the player is logged in again
    else
        onSessionNotRestored(outcome); // tries again later, or logs the player out
}

// The player has chosen a different social network, and the login to this network has ended.
void MobileNetworkingManager::onNewNetworkLoginEnded(const std::string& network, LoginOutcome outcome) {
    if (outcome != LoginOutcome::LoggedIn) return onNewNetworkLoginFailed(outcome);
    showLoginToast(network);
    onNetworkSwitchDone(network, connectorOf(network).startParams()); // opens the save for this network
}

// The current player continues. Some time later, the game asks the social network again who is logged in.
void MobileNetworkingManager::postponeLogin() {
    retryLoginLater();
    continueWithCurrentSave();
}

// The player is logged in again to the same social network as before.
void MobileNetworkingManager::continueSession(const std::string& network) {
    showLoginToast(network);
    const rt::Value startParams = connectorOf(network).startParams();
    if (mustLoadPlayerData) // for example after the start of the game
        loadPlayer(startParams, onSessionRestored);
    else
        loadProfileAndFriends(startParams, onSessionRestored);
}

void MobileNetworkingManager::showLoginToast(const std::string& network) {
    if (isPlayerWaiting && network == PellSocApi::FBMOBILE)
        NotificationToaster::getInstance().show(LangManager::get("login_successful_fb"));
}

// The player could not log in to a different social network, and continues with the current save.
void MobileNetworkingManager::onNewNetworkLoginFailed(LoginOutcome outcome) {
    if (outcome == LoginOutcome::Unknown) NetworkChecker::showNoNetwork();
    unlockGame();
    continueWithCurrentSave();
}

// The player could not log in again to the current social network. They keep the account's save, unless the social network has
// ended the session.
void MobileNetworkingManager::onSessionNotRestored(LoginOutcome outcome) {
    if (outcome == LoginOutcome::Refused) return goOffline();
    if (outcome == LoginOutcome::Unknown) retryLoginLater();
    continueWithCurrentSave();
}

void MobileNetworkingManager::retryLoginLater() {
    rt::timers().cancel(loginRetryTimer);
    loginRetryTimer = rt::timers().afterMilliseconds(loginRetryDelay, rt::permanentCallbackOwner(), [] {
        if (NetworkChecker::isOnline()) logInToNetworkAgain(); // otherwise the login starts as soon as the connection is back
    });
    loginRetryDelay = std::min(2 * loginRetryDelay, maxLoginRetryDelay);
}

void MobileNetworkingManager::logInToNetworkAgain() {
    const bool isGuest = PellSocApi::isNO(), isLoginRunning = runningLogin != nullptr;
    if (!isGuest && !isLoginRunning) logIn(PellSocApi::network());
}

// Ends a login that has changed nothing: the player keeps the same social network, account and save.
void MobileNetworkingManager::continueWithCurrentSave() {
    ktAppStart(); // reports the start of the game, if this has not happened yet

    // Hide the spinner and let the player continue. Do not do this at once, because the spinner would then only flash up after a
    // very short login.
    callAfterTwoSeconds([networkBefore = PellSocApi::network()] {
        if (isPlayerWaiting && !isOtherLoginRunning(networkBefore)) unlockGame();
    });
}

// Returns true if a new login has begun since the previous login, which ended with the social network `networkBefore`.
bool MobileNetworkingManager::isOtherLoginRunning(const std::string& networkBefore) {
    const bool isLoggingIn = runningLogin != nullptr;
    const bool isLoadingOtherSave = networkBefore != PellSocApi::network();
    return isLoggingIn || isLoadingOtherSave;
}

// -- the switch to a different social network

// Logs the player out of the social network. They continue as a guest (a player without a login), with the guest's own save.
void MobileNetworkingManager::goOffline() {
    Log::i("goOffline::");

    // Stop everything that the game may still be waiting for.
    stopWaitingForNetwork(); // if there was no internet connection at the start of the game, `init` is waiting for it
    runningLogin.reset();    // cancels a running login

    // Switch to the guest's save. If the player is already a guest, this save is open, and they only have to continue.
    if (PellSocApi::isNO())
        continueWithCurrentSave();
    else
        onNetworkSwitchDone(PellSocApi::NO);

    // Show the guest's progress. The mini-game stays hidden until a server enables it for this guest.
    reloadDataFromSave();
    MinerManager::setEnabled(false);
}

// Called when the player has logged in to the social network `network`, or has logged out (`network` is "no"). Opens the save for
// this network, and starts to load the player's data.
void MobileNetworkingManager::onNetworkSwitchDone(const std::string& network, const rt::Value& startParams) {
    const std::string previousNetwork = PellSocApi::network();
    switchToSaveOfNetwork(network); // from now on, the game uses the save for this network
    storeLastNetwork(network);      // the next start of the game continues with this network

    const bool hasLoggedOut = network == PellSocApi::NO;
    if (hasLoggedOut)
        deleteSession(previousNetwork); // otherwise the next login would continue the same session
    else
        enableLoginAfterOutages(); // whenever a lost internet connection returns, the game logs the player in again

    // Load the player's data. Until this has ended, the player must wait and sees a spinner.
    isPlayerWaiting = true;
    restartSpinner();
    loadPlayer(startParams, onSocApiInited);

    InAppPurchaseManger::startStoreModule(); // starts the store for purchases, unless it is already running
}

// Stores which social network the player uses, so that the next start of the game continues with it. Also stores this in the
// guest's save, which is uploaded to the save server.
void MobileNetworkingManager::storeLastNetwork(const std::string& network) {
    updateLoginHistory();
    SharedManager::setSetting(SharedManager::KEY_LAST_SN_CONNECT, "sn", network);
    Connection::load(PellSocApi::NO); // creates the guest's save if there is none
    Connection::save(rt::Value::record({{"network", network}}), PellSocApi::NO);
}

// From now on, the game uses the save for `network`.
void MobileNetworkingManager::switchToSaveOfNetwork(const std::string& network) {
    Log::i("[MobileNetworkingManager] onNetworkSwitchDone ::", PellSocApi::network(), "->", network);
    if (WebBrowser::onScreen) WebBrowser::close();
    endPreviousSession(); // this can still change the previous player's save
    useSaveOf(network);
    hasSwitchedNetwork = true; // the player does not continue the session from the last run of the game any more
}

// Stops everything that the game is still doing for the previous player, and deletes this player's data from memory.
void MobileNetworkingManager::endPreviousSession() {
    loadingCallbackOwner.reset();    // otherwise an unfinished login would continue as soon as its request is cancelled
    forgetPlayer();                  // also cancels the requests
    FriendsManager::instance() = {}; // on the new social network, the same ids may belong to other people
    QuestManager::instance().setLocalStorage(nullptr); // the next player's quests are loaded later
}

// -- loading the player's data

// A player has logged in or out, and their data is not in memory yet. Starts to load this data. `nextStep` is called when the
// social network has answered.
void MobileNetworkingManager::loadPlayer(const rt::Value& startParams, void (*nextStep)()) {
    // `nextStep` will log the player in to the game server. Commands must not do this earlier, because the save server must first
    // decide whether the account gets the progress that the player has made as a guest.
    Connection::forbidAuthRetry();
    loadProfileAndFriends(startParams, nextStep); // the player's id is known from now on
    const bool isGuest = PellSocApi::isNO();
    if (!isGuest) openSaveOfLoggedInPlayer(); // while the social network has not answered yet
}

// Called during a login or logout. Loads the player's profile and friends from the social network. Then calls `nextStep`, even if
// a request has failed.
void MobileNetworkingManager::loadProfileAndFriends(const rt::Value& startParams, void (*nextStep)()) {
    // All callbacks below belong to this owner. The new owner replaces the old one, so the callbacks of an earlier login are not
    // called any more.
    loadingCallbackOwner = std::make_unique<rt::CallbackOwner>();

    // While the player waits, they see a spinner that disappears after seven seconds. Loading can take longer. So show the
    // spinner longer when the first friends have arrived.
    PellSocApi::GLOBAL_DISPATCHER().on(NetworkEvent::FRIENDS_APP_LIST_LOADED, loadingCallbackOwner.get(), showSpinnerLonger);

    // Start to load the data. `onLoaded` is called at the end.
    const auto onLoaded = [nextStep] {
        loadMissingFriendsLater(); // if a request has failed
        nextStep();
    };
    PellSocApi::init(startParams, {loadingCallbackOwner.get(), onLoaded});
}

// If a request to the social network has failed, repeats the login in the background after some time. This login loads the
// friends again.
void MobileNetworkingManager::loadMissingFriendsLater() {
    if (FriendsLoader::isIncomplete)
        retryLoginLater();
    else
        loginRetryDelay = minLoginRetryDelay;
}

// Called when the player is logged in again to the same social network as before, for example after a lost connection. Loads the
// player's progress from the game server, if this is still necessary.
void MobileNetworkingManager::onSessionRestored() {
    // Usually, the game already has the progress. Then the player simply continues.
    if (isProgressLoaded()) {
        Connection::loadFriendLevels(); // the social network has sent the friends, but not their levels
        return continueWithCurrentSave();
    }

    // During a level, loading the progress would disturb the player. So log in again later.
    if (isPlaying()) return retryLoginLater();

    // Continue like after a new login.
    openSaveOfLoggedInPlayer();
    onSocApiInited(); // loads the player's progress from the game server
}

// Called when the player has logged in to a social network or has logged out, and their profile and friends are loaded. Next,
// loads the player's progress.
void MobileNetworkingManager::onSocApiInited() {
    Log::i("onSocApiInited");
    showSpinnerLonger(); // the spinner would otherwise disappear after some seconds

    const bool hasLoggedOut = PellSocApi::isNO();
    if (hasLoggedOut) {
        loadProgress();
        updateAmuletTimes(); // the guest's amulets may have expired while the player was logged in
    } else {
        // The player may have played without a login before. First ask the save server whether the account gets this progress.
        // The server calls this an upgrade.
        const auto onUpgradeChecked = [] { loadProgress(); };
        // If the player logs in or out again in the meantime, the owner is destroyed, and the callback is not called.
        Connection::offerGuestProgressToAccount({/*owner=*/loadingCallbackOwner.get(), onUpgradeChecked});
    }
}

// The player has logged in to a social network or has logged out. First shows the progress that is stored on this device, and
// then loads the account's progress from the game server.
void MobileNetworkingManager::loadProgress() {
    Log::i("onUpgradeChecked::", PellSocApi::network());
    showStoredProgress();
    const bool hasAccount = Connection::getUserID() != "0";
    if (hasAccount) registerForPushMessages();
    logInToGameServer();
    reportStartAndGetOffers();
}

// Logs the player in to the game server, which then sends the account's progress. If the player is waiting, they can continue
// then.
void MobileNetworkingManager::logInToGameServer() {
    showSpinnerLonger();
    listenForLoginEnd(); // must be called before the login, because the login can end immediately
    Main::updateGameState();
}

// Lets the player continue as soon as the login to the game server has ended. The event AUTH_OK reports this end.
void MobileNetworkingManager::listenForLoginEnd() {
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::AUTH_OK, loadingCallbackOwner.get(), [] {
        // Stop listening, because a repeated login needs no unlocking.
        Connection::GLOBAL_DISPATCHER().off(NetworkEvent::AUTH_OK, loadingCallbackOwner.get());
        unlockGame();
    });
}

// -- the end of the login

// Restarts the spinner for the next step of the login, because the spinner disappears by itself after some seconds.
void MobileNetworkingManager::restartSpinner() {
    if (!isPlayerWaiting || isPlaying()) return;
    LevelLoadingPanel::getInstance().hideWithoutCook();
    LevelLoadingPanel::getInstance().showWithoutCook();
}

// The spinner disappears by itself after some seconds. If the game server has not sent the account's progress by now, shows the
// spinner for some more seconds. Does nothing if the spinner is already hidden.
void MobileNetworkingManager::showSpinnerLonger() {
    if (LevelLoadingPanel::shownWithoutCook && TemporarySave::isTemporary(Connection::load())) restartSpinner();
}

// Called at the end of each login or logout, successful or not. Lets the player continue, who had to wait until now.
void MobileNetworkingManager::unlockGame() {
    const bool wasGameBlocked = isPlayerWaiting; // false if the login ran in the background
    isPlayerWaiting = false;

    // Hide the spinner, and allow the player to tap again. While a web page covers the game, the game must not react to taps.
    if (wasGameBlocked) {
        LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
        if (!WebBrowser::onScreen) Root3d::instance->setTouchable(true);
    }

    // Show the right login buttons.
    Display::getInstance().updateSocNetworkPanelState();

    // Show or hide the map's button for the wheel of fortune, because guests have no wheel. Normally, the map does this itself,
    // but only when the player's level changes. A login may not change the level.
    if (!MainPanel::instance) return; // the map is not open
    MainPanel::instance->setBtnWheelVisible(WheelOfFortuneManager::canShow());
}

// -- removing the previous player's data

// Called when the player logs in or out. Deletes all data about the previous player that is not part of the save. Otherwise the
// next player would see this data until the servers send new data.
void MobileNetworkingManager::forgetPlayer() {
    const rt::Value none = rt::Value::list(); // an empty list

    // Cancel all requests to the servers. This must be the first step, because the requests belong to the previous player.
    ServerLoader::getInstance().cancelCurrentLoad();
    SyncDialog::closeWithoutChoice(); // closes the dialog in which the player chooses between two saves

    // Delete the mail, the gifts, and a post that the player has not published yet.
    UserMail::removeAll();
    GiftManager::instance().setData(rt::Value::record({{"list", none}}));
    PostingManager::resetPostData();

    // Forget which friends have helped the player, and which friends the player has already asked.
    FriendsLock::instance().removeAllLocks();
    UserLock::instance().unlockAllFriends();
    LocationList::getInstance().initFriendsUnlock(none);

    MinerManager::clearPlayerData();                     // the mini-game
    AmuletData::stopTimer();                             // the timer of an amulet that refills the player's lives every hour
    StartWindowsManager::instance().clearQueueWindows(); // windows that have not opened yet

    // Delete the sales, which can be different for each player.
    Actions::setActions(none);
    BuySeedsPopupMobile::setSales(none, none);
    ShopDialogMobile::setSales(none); // must be the last line, because it also tells the map that the sales have changed
}

// Called before the game loads a player's data from the save. Resets the player's data in memory, but not the save.
void MobileNetworkingManager::userClean() {
    // Create a new player without gold and lives. `socData` is the player's profile from the social network, for example the
    // name. If there is no profile, use an empty one.
    const int currentLevel = Main::player.currentLevel();
    Main::player = User();
    Main::player.socData = PellSocApi::socApiUser() ? PellSocApi::socApiUser() : std::make_shared<SocApiUser>();

    // The player's data may be reloaded in the middle of a level. In this case, keep the number of the current level.
    if (isPlaying()) Main::player.setCurrentLevel(currentLevel);

    // Remove the boosters and the results of the won levels.
    UserBoosters::setList(rt::Value::list());
    Userlevels::setLevels(rt::Value::list());

    // When the player has won the last level of a location, a timer starts that opens the next location. Stop it, because it
    // belongs to the old data.
    LocationList::stopLockTimer();
}

} // namespace hollyfen
