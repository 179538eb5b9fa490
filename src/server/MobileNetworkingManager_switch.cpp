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
#include "server/AwaitedWin.h"
#include "server/Connection.h"
#include "server/InterimSave.h"
#include "server/NetworkChecker.h"
#include "server/ServerLoader.h"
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

constexpr int unlockDelay = 60;                                  // frames
constexpr double pauseBetweenLogins = 60;                        // seconds
constexpr double shortestPause = 10'000, longestPause = 300'000; // milliseconds between the questions to a silent network

bool playerAwaited = false; // the servers have not told of the one on this network yet
double pause = shortestPause;
rt::TimerId nextQuestion = 0;

struct Connector {
    const char* network;
    const char* report;
    void (*resume)(LoginCall);  // asks the network by itself
    void (*connect)(LoginCall); // asks the player, too
    rt::Value (*startParams)();
};
rt::Value sessionKey(const std::string& key) { return rt::Value::record({{"auth_key", key}}); }
constexpr Connector connectors[] = {
    {PellSocApi::FBMOBILE, "onFBConnected", &FBConnect::resume, &FBConnect::connect, [] { return FBConnect::profile; }},
    {PellSocApi::VKMOBILE, "onVKConnected", &VKConnect::resume, &VKConnect::connect, [] { return rt::Value(); }},
    {PellSocApi::OKMOBILE, "onOKConnected", &OKConnect::resume, &OKConnect::connect,
     [] { return sessionKey(OKConnect::auth_key); }},
    {PellSocApi::MMMOBILE, "onMMConnected", &MMConnect::resume, &MMConnect::connect,
     [] { return sessionKey(MMConnect::auth_key); }},
};
const Connector& connectorOf(const std::string& network) { return *std::ranges::find(connectors, network, &Connector::network); }

std::string lastNetwork() { return SharedManager::getSetting(SharedManager::KEY_LAST_SN_CONNECT, "sn").text(); }

} // namespace

rt::Owner* MobileNetworkingManager::beginStep() {
    step = std::make_unique<rt::Owner>();
    return step.get();
}

// -- at the start

void MobileNetworkingManager::goOfflineWithSoc() {
    const std::string network = PellSocApi::getNetworkNameByKey(lastNetwork());
    if (network == PellSocApi::NO || !PellSocApi::isNO()) return; // the start parameters come first
    Log::i("goOfflineWithSoc::", network);
    PellSocApi::setNetwork(network);
    saveSignType(SignType::UID);
    playerAwaited = true;
}

void MobileNetworkingManager::tryToRestoreLastSession() {
    if (lastNetwork().empty()) return;
    Log::i("[MobileNetworkingManager] tryToRestoreLastSession ::", PellSocApi::network());
    if (!PellSocApi::isNO()) {
        Connection::emulateBoostersTimersChecking();
        InAppPurchaseManger::init();
        restoreWhenOnline();
    }
    connectTo(PellSocApi::network());
}

void MobileNetworkingManager::restoreWhenOnline() {
    static bool listening = false;
    if (std::exchange(listening, true)) return;
    Log::i("addListener tryRestoreSocSession");
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, rt::forever(), [] {
        if (!NetworkChecker::getInstance().networkAvailable(false)) return;
        Log::i("try restore session. Net Available");
        Connection::sendSaveToMobServer(false, PellSocApi::network());
        Connection::up();
        pause = shortestPause;
        if (!PellSocApi::isNO() && !login) logIn(PellSocApi::network());
    });
    // A game server that is back tells nobody. Who logged in while it was away sees a beginner, and may not touch anything that
    // would ask again.
    rt::clock().every(pauseBetweenLogins, rt::forever(), [] {
        if (!switching && !isPlaying()) Connection::authAgain();
    });
}

// -- the logins

void MobileNetworkingManager::connectTo(const std::string& network, bool showLoader, bool blockTouch) {
    Log::i("connectTo::", network);
    if (PellSocApi::getNetworkNameByKey(network) != network) return;
    switching = true;
    if (blockTouch) Root3d::instance->setTouchable(false);
    if (showLoader) LevelLoadingPanel::getInstance().showWithoutCook(); // also over a lost level, whose windows offer a login
    if (network == PellSocApi::NO) return goOffline();
    if (!NetworkChecker::getInstance().networkAvailable(false)) {
        Log::i("continueConnection:: no network available");
        return stay();
    }
    Log::i("continueConnection:: network is available, connecting to network:", network);
    try {
        logIn(network);
    } catch (const std::exception& error) {
        Log::e("connectTo:: error", error);
        unlockGame();
    }
}

// Who is on the network already needs his page only when the network has ended his session, and never over a level.
void MobileNetworkingManager::logIn(const std::string& network) {
    rt::timers().cancel(nextQuestion);
    login = std::make_unique<rt::Owner>();
    const Connector& connector = connectorOf(network);
    const OwnedCall<LoginOutcome> ended(login.get(), [network](LoginOutcome outcome) { onLoginEnded(network, outcome); });
    if (network != PellSocApi::network()) return connector.connect(ended);
    connector.resume(OwnedCall<LoginOutcome>(login.get(), [&connector, ended](LoginOutcome outcome) {
        if (outcome != LoginOutcome::Refused) return ended(outcome);
        isPlaying() ? ended(LoginOutcome::Silent) : connector.connect(ended);
    }));
}

void MobileNetworkingManager::onLoginEnded(const std::string& network, LoginOutcome outcome) {
    const Connector& connector = connectorOf(network);
    Log::i(fmt::format("MobileNetworkingManager.{}: success={}", connector.report, outcome == LoginOutcome::Good));
    login.reset();
    const bool isOwn = network == PellSocApi::network();
    // Facebook's session is the device's. Who has it now may be another player, and neither a level that is under way nor a win
    // whose results are still on the screen is his.
    const std::string player = connector.startParams()["id"].text(), owner = Connection::ownerOf(network);
    const bool isBusy = isPlaying() || Connection::load(network)[std::string_view(AwaitedWin::RECORD)].exists();
    const bool mustWait = isOwn && isBusy && !player.empty() && !owner.empty() && player != owner;
    if (outcome == LoginOutcome::Good && mustWait) outcome = LoginOutcome::Silent;
    if (outcome == LoginOutcome::Good) {
        if (switching && network == PellSocApi::FBMOBILE)
            NotificationToaster::getInstance().show(LangManager::get("login_successful_fb"));
        return isOwn ? openNetwork(connector.startParams(), onSessionRestored)
                     : onNetworkSwitchDone(network, connector.startParams());
    }
    if (isOwn && outcome == LoginOutcome::Refused) return goOffline();
    if (outcome == LoginOutcome::Silent) isOwn ? askAgainLater() : NetworkChecker::tellNoNetwork();
    if (!isOwn) unlockGame(); // nothing has changed
    stay();
}

void MobileNetworkingManager::askAgainLater() {
    rt::timers().cancel(nextQuestion);
    nextQuestion = rt::timers().after(pause, rt::forever(), [] {
        const bool isOnline = NetworkChecker::getInstance().networkAvailable(false); // else its return brings the next question
        if (isOnline && !PellSocApi::isNO() && !login) logIn(PellSocApi::network());
    });
    pause = std::min(2 * pause, longestPause);
}

void MobileNetworkingManager::goOffline() {
    Log::i("goOffline::");
    stopWaitingForNetwork();
    login.reset();
    PellSocApi::isNO() ? stay() : onNetworkSwitchDone(PellSocApi::NO);
    Connection::clearUserData(PellSocApi::NO);
    MinerManager::setEnabled(false);
}

// -- the switch

void MobileNetworkingManager::onNetworkSwitchDone(const std::string& network, const rt::Value& startParams) {
    const std::string previous = PellSocApi::network();
    enterNetwork(network);
    switching = hasSwitched = true;
    playerAwaited = true;
    saveSignType(network == PellSocApi::NO ? SignType::NONE : SignType::UID);
    rememberNetwork(network);
    if (network == PellSocApi::NO) {
        WebLogin::forget(previous);
        if (previous == PellSocApi::FBMOBILE) {
            Log::i("Logout Facebook");
            FacebookModule::instance().logout();
        }
    } else {
        restoreWhenOnline();
    }
    showProgress();
    openNetwork(startParams, onSocApiInited);
    InAppPurchaseManger::init();
}

// The guest's save tells its server, too.
void MobileNetworkingManager::rememberNetwork(const std::string& network) {
    SharedManager::setSetting(SharedManager::KEY_LAST_SN_CONNECT, "sn", network);
    Connection::load(PellSocApi::NO);
    Connection::save(rt::Value::record({{"network", network}}), PellSocApi::NO);
}

// The queue is emptied while the old code is in force: each command ends in the save of its own network.
void MobileNetworkingManager::enterNetwork(const std::string& network) {
    Log::i("[MobileNetworkingManager] onNetworkSwitchDone ::", PellSocApi::network(), "->", network);
    if (WebBrowser::onScreen) WebBrowser::close();
    step.reset();
    forgetPlayer();
    FriendsManager::instance() = {};                   // others may have the same ids there
    QuestManager::instance().setLocalStorage(nullptr); // the new one's come with its player
    PellSocApi::setNetwork(network);
}

void MobileNetworkingManager::openNetwork(const rt::Value& startParams, void (*then)()) {
    if (playerAwaited) InterimSave::loginEndedOn.clear(); // no command may ask for the account before a guest was offered to it
    rt::Owner* const owner = beginStep();
    PellSocApi::GLOBAL_DISPATCHER().on(NetworkEvent::FRIENDS_APP_LIST_LOADED, owner, keepProgress);
    PellSocApi::init(startParams, {owner, [then] {
                                       FriendsLoader::hasGaps ? askAgainLater() : void(pause = shortestPause);
                                       then();
                                   }});
    if (!playerAwaited) return;
    Connection::leaveForeignSave(); // a slow network outlasts the spinner, and the last player must not play on in this save
    Connection::clearUserData(PellSocApi::network());
}

void MobileNetworkingManager::onSessionRestored() {
    const rt::Value save = Connection::load(); // somebody else may have logged in on the same network
    const bool isKnown = !playerAwaited && !InterimSave::is(save) && save["user"]["uid"].text() == Connection::getUserID();
    if (isKnown) {
        Connection::askAboutFriends();
        return stay();
    }
    if (isPlaying()) return askAgainLater(); // a new record of the player would disturb his level
    Connection::leaveForeignSave();          // he must not buy in the last one's name while the save server is asked
    Connection::clearUserData(PellSocApi::network());
    onSocApiInited();
}

void MobileNetworkingManager::onSocApiInited() {
    Log::i("onSocApiInited");
    keepProgress();
    if (!PellSocApi::isNO())
        return Connection::sendSaveToMobServer(false, PellSocApi::network(), Connection::MOBILE_METHOD_CHECK_UPGRADE,
                                               {step.get(), onUpgradeChecked}, PellSocApi::NO);
    onUpgradeChecked();
    Connection::emulateBoostersTimersChecking();
}

void MobileNetworkingManager::onUpgradeChecked() {
    Log::i("onUpgradeChecked::", PellSocApi::network());
    playerAwaited = false;
    Connection::openOwnSave();
    Connection::clearUserData(PellSocApi::network()); // it may be another save by now
    if (Connection::IS_QUESTS_ENABLE) Connection::questsSynchronize();
    if (Connection::getUserID() != "0") APN::isInited ? APN::sendPushToken() : APN::subscribe();

    keepProgress();
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::AUTH_OK, step.get(), [] {
        Connection::GLOBAL_DISPATCHER().off(NetworkEvent::AUTH_OK, step.get());
        unlockGame();
    });
    Main::updateGameState();
    ktAppStart();
    checkMoneyBack();
    Connection::getStock();
}

void MobileNetworkingManager::stay() {
    ktAppStart();
    TimeoutUtil::timeout(
        rt::forever(), unlockDelay,
        [network = PellSocApi::network()] {
            if (switching && !login && network == PellSocApi::network()) unlockGame(); // else another login has begun
        },
        TimeoutUtil::OnClear::Keep);
}

// For another step: with a spinner of its own, which lasts as long as any.
void MobileNetworkingManager::showProgress() {
    if (!switching || isPlaying()) return;
    LevelLoadingPanel::getInstance().hideWithoutCook();
    LevelLoadingPanel::getInstance().showWithoutCook();
}

// Play must wait for the server: on a new device the save still has a beginner. But who has been let go stays free.
void MobileNetworkingManager::keepProgress() {
    if (LevelLoadingPanel::shownWithoutCook && InterimSave::is(Connection::load())) showProgress();
}

void MobileNetworkingManager::unlockGame() {
    if (std::exchange(switching, false)) { // what nobody sees has locked nothing
        LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
        if (!WebBrowser::onScreen) Root3d::instance->setTouchable(true);
    }
    Display::getInstance().updateSocNetworkPanelState();
    if (!MainPanel::instance) return;
    // The map sees to these only when the level changes, and the new player may stand on the same one.
    MainPanel::instance->setBtnWheelVisible(WheelOfFortuneManager::canShow());
}

// The next one's servers may have nothing to say of it, and then he would see it as his own.
void MobileNetworkingManager::forgetPlayer() {
    const rt::Value none = rt::Value::list();
    ServerLoader::getInstance().cancelCurrentLoad(); // first: what he has still asked for belongs to him
    SyncDialog::dropConflict();
    UserMail::forget();
    GiftManager::instance().setData(rt::Value::record({{"list", none}}));
    PostingManager::resetPostData();
    FriendsLock::instance().forget();
    UserLock::instance().forget();
    LocationList::getInstance().initFriendsUnlock(none);
    MinerManager::forget();
    AmuletData::forget();
    StartWindowsManager::instance().clearQueueWindows();
    Actions::setActions(none);
    BuySeedsPopupMobile::setStock(none, none);
    ShopDialogMobile::setStock(none); // last: it tells the map, for the others too
}

void MobileNetworkingManager::userClean() {
    const int running = Main::player.currentLevel();
    Main::player = User();
    Main::player.socData = PellSocApi::socApiUser() ? PellSocApi::socApiUser() : std::make_shared<SocApiUser>();
    if (isPlaying()) Main::player.setCurrentLevel(running); // a connection may come back in the middle of a level
    UserBoosters::setList(rt::Value::list());
    Userlevels::setLevels(rt::Value::list());
    LocationList::stopLockTimer();
}

} // namespace hollyfen
