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

// A login that starts with `connectTo` takes the following steps. Until `unlockGame`, the player cannot tap anything.
//
//   logIn                 logs the player in to the social network
//   onLoginEnded          decides what follows. If the login has failed, the player stays on the current network
//   onNetworkSwitchDone   makes the new network the current one, so that its save is used
//   initSocialApi         loads the player's profile and friends
//   onSocApiInited        asks the save server whether the account gets the guest's progress
//   onUpgradeChecked      logs the player in to the game server, which sends the account's data
//   unlockGame            ends the login
//
// At the start of the game, the last social network is already the current one. `onSessionRestored` then replaces
// `onNetworkSwitchDone`. A logout also starts at `onNetworkSwitchDone`.

constexpr int unlockDelay = 60;          // frames of 1/30 s
constexpr double authRetryInterval = 60; // seconds between two attempts to repeat a failed login to the game server
// Milliseconds between login attempts while the social network does not respond.
constexpr double minLoginRetryDelay = 10'000, maxLoginRetryDelay = 300'000;

// True while the save server must still decide whether the current account gets the guest's progress (request "check_upgrade").
// The game loads the account's data only after this decision.
bool isGuestProgressCheckPending = false;
double loginRetryDelay = minLoginRetryDelay;
rt::TimerId loginRetryTimer = 0;

struct Connector {
    const char* network;
    const char* logName;
    void (*resume)(LoginCallback);  // continues the last session without showing a login page
    void (*connect)(LoginCallback); // may also show the login page
    rt::Value (*startParams)();
};
rt::Value sessionParams(const std::string& key) { return rt::Value::record({{"auth_key", key}}); }
constexpr Connector connectors[] = {
    {PellSocApi::FBMOBILE, "onFBConnected", &FBConnect::resumeSession, &FBConnect::connect, [] { return FBConnect::profile; }},
    {PellSocApi::VKMOBILE, "onVKConnected", &VKConnect::resumeSession, &VKConnect::connect, [] { return rt::Value(); }},
    {PellSocApi::OKMOBILE, "onOKConnected", &OKConnect::resumeSession, &OKConnect::connect,
     [] { return sessionParams(OKConnect::auth_key); }},
    {PellSocApi::MMMOBILE, "onMMConnected", &MMConnect::resumeSession, &MMConnect::connect,
     [] { return sessionParams(MMConnect::auth_key); }},
};
const Connector& connectorOf(const std::string& network) { return *std::ranges::find(connectors, network, &Connector::network); }

std::string lastNetwork() { return SharedManager::getSetting(SharedManager::KEY_LAST_SN_CONNECT, "sn").text(); }

// A different player may have logged in, because the Facebook session belongs to the device. Returns true if this player must
// wait, because the previous player's level is still running, or because a win of the previous player was not reported yet.
bool isSaveBusyForOtherPlayer(const Connector& connector) {
    const std::string player = connector.startParams()["id"].text(), owner = Connection::saveOwnerId(connector.network);
    const bool isOtherPlayer = !player.empty() && !owner.empty() && player != owner;
    const bool isBusy = MobileNetworkingManager::isPlaying() ||
                        Connection::load(connector.network)[std::string_view(UnreportedWin::RECORD_KEY)].exists();
    return isOtherPlayer && isBusy;
}

} // namespace

rt::Owner* MobileNetworkingManager::beginLoginStep() {
    loginStepOwner = std::make_unique<rt::Owner>();
    return loginStepOwner.get();
}

// -- at the start

// Opens the save of the social network that the player used last. The player can continue with it at once, before the game has
// logged them in again.
void MobileNetworkingManager::goOfflineWithSoc() {
    const std::string network = PellSocApi::getNetworkNameByKey(lastNetwork());
    const bool wasGuest = network == PellSocApi::NO;
    const bool isNetworkSelected = !PellSocApi::isNO(); // the start parameters can select a social network
    if (wasGuest || isNetworkSelected) return;
    Log::i("goOfflineWithSoc::", network);
    PellSocApi::setNetwork(network);
    saveSignType(SignType::UID);        // the player has logged in on this device
    isGuestProgressCheckPending = true; // the login must ask whether the account gets the guest's progress
}

void MobileNetworkingManager::tryToRestoreLastSession() {
    if (lastNetwork().empty()) return;
    Log::i("[MobileNetworkingManager] tryToRestoreLastSession ::", PellSocApi::network());
    if (!PellSocApi::isNO()) {
        Connection::emulateBoostersTimersChecking(); // updates the remaining time of the player's amulets
        InAppPurchaseManger::init();
        restoreSessionWhenOnline(); // for a later connection; `connectTo` logs the player in now
    }
    connectTo(PellSocApi::network());
}

// From now on, logs the player in again each time when the internet connection returns.
void MobileNetworkingManager::restoreSessionWhenOnline() {
    static bool isListening = false;
    if (isListening) return;
    isListening = true;
    Log::i("addListener tryRestoreSocSession");
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, rt::permanentOwner(), [] {
        if (!NetworkChecker::isOnline()) return;
        Log::i("try restore session. Net Available");
        constexpr bool force = false;
        Connection::sendSaveToMobServer(force, PellSocApi::network()); // for the save server
        Connection::syncPlayerData();                                  // for the game server
        loginRetryDelay = minLoginRetryDelay;
        if (!PellSocApi::isNO() && !loginOwner) logIn(PellSocApi::network());
    });
    // Repeat a failed login to the game server regularly, because the game is not notified when the server is available again.
    rt::clock().everySeconds(authRetryInterval, rt::permanentOwner(), [] {
        if (!isSwitchingNetwork && !isPlaying()) Connection::retryFailedAuth();
    });
}

// -- the logins

void MobileNetworkingManager::connectTo(const std::string& network, bool showLoader, bool blockTouch) {
    Log::i("connectTo::", network);
    const bool isKnownNetwork = PellSocApi::getNetworkNameByKey(network) == network;
    if (!isKnownNetwork) return;
    isSwitchingNetwork = true;
    if (blockTouch) Root3d::instance->setTouchable(false);
    // Show the spinner even on the screen of a level, because the dialogs after a lost level contain login buttons.
    if (showLoader) LevelLoadingPanel::getInstance().showWithoutCook();
    if (network == PellSocApi::NO) return goOffline();
    if (!NetworkChecker::isOnline()) {
        Log::i("continueConnection:: no network available");
        return stayOnCurrentNetwork();
    }
    Log::i("continueConnection:: network is available, connecting to network:", network);
    try {
        logIn(network);
    } catch (const std::exception& error) {
        Log::e("connectTo:: error", error);
        unlockGame();
    }
}

// Logs the player in to `network`. If this is already the current social network, the game first tries to continue the session
// without a login page.
void MobileNetworkingManager::logIn(const std::string& network) {
    rt::timers().cancel(loginRetryTimer);
    loginOwner = std::make_unique<rt::Owner>();
    const Connector& connector = connectorOf(network);
    const OwnedCallback<LoginOutcome> onEnded(loginOwner.get(),
                                              [network](LoginOutcome outcome) { onLoginEnded(network, outcome); });
    if (network != PellSocApi::network()) return connector.connect(onEnded);

    const OwnedCallback<LoginOutcome> onResumed(loginOwner.get(), [&connector, onEnded](LoginOutcome outcome) {
        if (outcome != LoginOutcome::Refused)
            onEnded(outcome);
        else if (isPlaying())
            onEnded(LoginOutcome::Unknown); // do not show the login page during a level, but try again later
        else
            connector.connect(onEnded);
    });
    connector.resume(onResumed);
}

void MobileNetworkingManager::onLoginEnded(const std::string& network, LoginOutcome outcome) {
    const Connector& connector = connectorOf(network);
    Log::i(fmt::format("MobileNetworkingManager.{}: success={}", connector.logName, outcome == LoginOutcome::LoggedIn));
    loginOwner.reset();
    const bool isCurrentNetwork = network == PellSocApi::network(); // false if the player wants to switch to this network
    const bool mustPlayerWait = isSaveBusyForOtherPlayer(connector);
    // Another player has logged in, but the game cannot open their save yet. So treat this like a missing answer: the game
    // repeats the login later.
    if (isCurrentNetwork && mustPlayerWait && outcome == LoginOutcome::LoggedIn) outcome = LoginOutcome::Unknown;

    if (outcome == LoginOutcome::LoggedIn) {
        if (isSwitchingNetwork && network == PellSocApi::FBMOBILE)
            NotificationToaster::getInstance().show(LangManager::get("login_successful_fb"));
        if (isCurrentNetwork)
            initSocialApi(connector.startParams(), onSessionRestored);
        else
            onNetworkSwitchDone(network, connector.startParams());
        return;
    }
    // The login has failed.
    if (isCurrentNetwork) {
        if (outcome == LoginOutcome::Refused) return goOffline(); // the session has ended, so the player becomes a guest
        if (outcome == LoginOutcome::Unknown) retryLoginLater();
    } else {
        if (outcome == LoginOutcome::Unknown) NetworkChecker::showNoNetwork();
        unlockGame();
    }
    stayOnCurrentNetwork();
}

void MobileNetworkingManager::retryLoginLater() {
    rt::timers().cancel(loginRetryTimer);
    loginRetryTimer = rt::timers().afterMilliseconds(loginRetryDelay, rt::permanentOwner(), [] {
        // If there is no internet connection, the next attempt starts as soon as the connection is back.
        const bool isOnline = NetworkChecker::isOnline();
        if (isOnline && !PellSocApi::isNO() && !loginOwner) logIn(PellSocApi::network());
    });
    loginRetryDelay = std::min(2 * loginRetryDelay, maxLoginRetryDelay);
}

void MobileNetworkingManager::goOffline() {
    Log::i("goOffline::");
    stopWaitingForNetwork();
    loginOwner.reset();
    if (PellSocApi::isNO())
        stayOnCurrentNetwork(); // the player is already a guest
    else
        onNetworkSwitchDone(PellSocApi::NO);
    Connection::clearUserData(PellSocApi::NO); // replaces the account's data in memory with the data from the guest's save
    MinerManager::setEnabled(false);
}

// -- the switch

void MobileNetworkingManager::onNetworkSwitchDone(const std::string& network, const rt::Value& startParams) {
    const std::string previousNetwork = PellSocApi::network();
    const bool isLogout = network == PellSocApi::NO;
    enterNetwork(network);
    isSwitchingNetwork = true;
    hasSwitchedNetwork = true;
    isGuestProgressCheckPending = true; // `onSocApiInited` starts this check
    saveSignType(isLogout ? SignType::NONE : SignType::UID);
    storeLastNetwork(network);
    if (isLogout) {
        WebLogin::deleteStoredLogin(previousNetwork);
        if (previousNetwork == PellSocApi::FBMOBILE) {
            Log::i("Logout Facebook");
            FacebookModule::instance().logout();
        }
    } else {
        restoreSessionWhenOnline();
    }
    restartSpinner();
    initSocialApi(startParams, onSocApiInited);
    InAppPurchaseManger::init();
}

// Stores which social network the player uses, so that the next start of the game continues with it. Also stores this in the
// guest's save, which is uploaded to the save server.
void MobileNetworkingManager::storeLastNetwork(const std::string& network) {
    SharedManager::setSetting(SharedManager::KEY_LAST_SN_CONNECT, "sn", network);
    Connection::load(PellSocApi::NO); // creates the guest's save if there is none
    Connection::save(rt::Value::record({{"network", network}}), PellSocApi::NO);
}

// `forgetPlayer` cancels the previous player's requests. The error handlers of these requests may change the current save. So
// call `forgetPlayer` before `setNetwork`, while the current save still belongs to the previous player.
void MobileNetworkingManager::enterNetwork(const std::string& network) {
    Log::i("[MobileNetworkingManager] onNetworkSwitchDone ::", PellSocApi::network(), "->", network);
    if (WebBrowser::onScreen) WebBrowser::close();
    loginStepOwner.reset();
    forgetPlayer();
    FriendsManager::instance() = {};                   // on the new social network, the same ids may belong to other people
    QuestManager::instance().setLocalStorage(nullptr); // the next player's quests are loaded later
    PellSocApi::setNetwork(network);
}

// Loads the player's profile and friends, and then calls `then`.
void MobileNetworkingManager::initSocialApi(const rt::Value& startParams, void (*then)()) {
    // Before the player logs in to the game server, the save server must decide whether the account gets the guest's progress.
    // Until then, other commands must not start this login. They call `retryFailedAuth`, which does nothing while
    // `networkOfEndedLogin` is empty.
    if (isGuestProgressCheckPending) TemporarySave::networkOfEndedLogin.clear();
    rt::Owner* const owner = beginLoginStep();
    PellSocApi::GLOBAL_DISPATCHER().on(NetworkEvent::FRIENDS_APP_LIST_LOADED, owner, restartSpinnerIfNeeded);
    const auto onLoaded = [then] {
        if (FriendsLoader::isIncomplete)
            retryLoginLater(); // the next login loads the friends again
        else
            loginRetryDelay = minLoginRetryDelay;
        then();
    };
    PellSocApi::init(startParams, {owner, onLoaded});
    if (!isGuestProgressCheckPending) return;
    // Remove the previous player's progress now. Otherwise the next player could continue with it while the new data is still
    // loading.
    Connection::leaveOtherPlayersSave();
    Connection::clearUserData(PellSocApi::network());
}

// Called when the player has logged in again to the current social network.
void MobileNetworkingManager::onSessionRestored() {
    const rt::Value save = Connection::load(); // may belong to another player on the same social network
    const bool isAccountLoaded = !isGuestProgressCheckPending && !TemporarySave::isTemporary(save) &&
                                 save["user"]["uid"].text() == Connection::getUserID();
    if (isAccountLoaded) {
        Connection::loadFriendLevels();
        return stayOnCurrentNetwork();
    }
    if (isPlaying()) return retryLoginLater(); // reloading the player's data would disturb the level
    // Switch to the new player's save before the save server answers. Otherwise this player could spend the previous player's
    // gold.
    Connection::leaveOtherPlayersSave();
    Connection::clearUserData(PellSocApi::network());
    onSocApiInited();
}

// Called when the player's profile and friends are loaded.
void MobileNetworkingManager::onSocApiInited() {
    Log::i("onSocApiInited");
    restartSpinnerIfNeeded();
    const bool isGuest = PellSocApi::isNO(); // true after a logout
    if (isGuest) {
        onUpgradeChecked();                          // there is nothing to check, because the guest keeps the guest's progress
        Connection::emulateBoostersTimersChecking(); // updates the remaining time of the guest's amulets
        return;
    }
    // Send the guest's save. The save server then decides whether the account gets the guest's progress.
    const std::string guestSave = PellSocApi::NO;
    constexpr bool force = false;
    Connection::sendSaveToMobServer(force, PellSocApi::network(), Connection::MOBILE_METHOD_CHECK_UPGRADE,
                                    {loginStepOwner.get(), onUpgradeChecked}, guestSave);
}

// Called when it is decided whether the account gets the guest's progress (the "upgrade"). Logs the player in to the game server.
void MobileNetworkingManager::onUpgradeChecked() {
    Log::i("onUpgradeChecked::", PellSocApi::network());
    isGuestProgressCheckPending = false;
    Connection::openOwnSave();
    // `openOwnSave` may have switched to a different save. So replace the player's data in memory with the data from this save.
    Connection::clearUserData(PellSocApi::network());
    if (Connection::IS_QUESTS_ENABLE) Connection::questsSynchronize();
    if (Connection::getUserID() != "0") {
        if (APN::isInited)
            APN::sendPushToken();
        else
            APN::subscribe();
    }

    restartSpinnerIfNeeded();
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::AUTH_OK, loginStepOwner.get(), [] {
        Connection::GLOBAL_DISPATCHER().off(NetworkEvent::AUTH_OK, loginStepOwner.get());
        unlockGame();
    });
    Main::updateGameState(); // logs the player in to the game server, which leads to AUTH_OK
    ktAppStart();
    checkMoneyBack();
    Connection::getStock();
}

// Ends a login after which the social network and the account are still the same.
void MobileNetworkingManager::stayOnCurrentNetwork() {
    ktAppStart(); // reports the start of the game, if this has not happened yet
    const auto unlockUnlessNextLogin = [networkBefore = PellSocApi::network()] {
        const bool hasNextLoginStarted = loginOwner || networkBefore != PellSocApi::network();
        if (isSwitchingNetwork && !hasNextLoginStarted) unlockGame();
    };
    TimeoutUtil::callAfterFrames(rt::permanentOwner(), unlockDelay, unlockUnlessNextLogin, TimeoutUtil::OnClear::Keep);
}

// Restarts the spinner for the next step of the login, because the spinner disappears by itself after some seconds.
void MobileNetworkingManager::restartSpinner() {
    if (!isSwitchingNetwork || isPlaying()) return;
    LevelLoadingPanel::getInstance().hideWithoutCook();
    LevelLoadingPanel::getInstance().showWithoutCook();
}

// The spinner disappears by itself after some seconds. If the game server has not sent the account's progress by now, shows the
// spinner for some more seconds. Does nothing if the spinner is already hidden.
void MobileNetworkingManager::restartSpinnerIfNeeded() {
    if (LevelLoadingPanel::shownWithoutCook && TemporarySave::isTemporary(Connection::load())) restartSpinner();
}

void MobileNetworkingManager::unlockGame() {
    const bool hasBlockedScreen = isSwitchingNetwork; // false if the login ran in the background
    isSwitchingNetwork = false;
    if (hasBlockedScreen) {
        LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
        if (!WebBrowser::onScreen) Root3d::instance->setTouchable(true);
    }
    Display::getInstance().updateSocNetworkPanelState();
    if (!MainPanel::instance) return;
    // The map updates the wheel of fortune's button only when the player's level changes. But the next player may be on the same
    // level.
    MainPanel::instance->setBtnWheelVisible(WheelOfFortuneManager::canShow());
}

// Deletes the previous player's data. Otherwise the next player would see this data, unless the servers send new data.
void MobileNetworkingManager::forgetPlayer() {
    const rt::Value none = rt::Value::list();
    ServerLoader::getInstance().cancelCurrentLoad(); // must be first, because the queued requests belong to the previous player
    SyncDialog::discardSaveConflict();
    UserMail::removeAll();
    GiftManager::instance().setData(rt::Value::record({{"list", none}}));
    PostingManager::resetPostData();
    FriendsLock::instance().removeAllLocks();
    UserLock::instance().removeAll();
    LocationList::getInstance().initFriendsUnlock(none);
    MinerManager::clearPlayerData();
    AmuletData::stopTimer();
    StartWindowsManager::instance().clearQueueWindows();
    Actions::setActions(none);
    BuySeedsPopupMobile::setSales(none, none);
    ShopDialogMobile::setSales(none); // must be last, because it notifies the map of all these changes
}

void MobileNetworkingManager::userClean() {
    const int currentLevel = Main::player.currentLevel();
    Main::player = User();
    Main::player.socData = PellSocApi::socApiUser() ? PellSocApi::socApiUser() : std::make_shared<SocApiUser>();
    // The player's data may be reloaded in the middle of a level. In this case, keep the number of the current level.
    if (isPlaying()) Main::player.setCurrentLevel(currentLevel);
    UserBoosters::setList(rt::Value::list());
    Userlevels::setLevels(rt::Value::list());
    LocationList::stopLockTimer();
}

} // namespace hollyfen
