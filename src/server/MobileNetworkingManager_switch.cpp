#include "server/MobileNetworkingManager.h"

#include "analytics/notifications/APN.h"
#include "app/Display.h"
#include "app/Main.h"
#include "base/SharedManager.h"
#include "base/TimeoutUtil.h"
#include "base/log/Log.h"
#include "data/UserBoosters.h"
#include "data/Userlevels.h"
#include "map/MainPanel.h"
#include "minesweeper/MinerManager.h"
#include "notices/SyncDialog.h"
#include "quests/QuestManager.h"
#include "server/Connection.h"
#include "server/InterimSave.h"
#include "server/NetworkChecker.h"
#include "server/ServerLoader.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "shop/wheel/WheelOfFortuneManager.h"
#include "social/PellSocApi.h"
#include "social/mail/GiftManager.h"
#include "social/mail/PostingManager.h"
#include "social/mail/UserMail.h"
#include "social/networks/FacebookModule.h"
#include "social/networks/MMConnect.h"
#include "social/networks/OKConnect.h"
#include "social/networks/VKConnect.h"
#include "social/networks/WebLogin.h"
#include "toolkit/Root3d.h"
#include "toolkit/WebBrowser.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {
namespace {

constexpr int unlockDelay = 60; // frames

bool isNeedForceInitApi = false; // a session that comes back needs its adapter, though the network stays
bool playerAwaited = false;      // a switch has not come to its end

// The networks whose login is a web page.
struct Connector {
    const char* network;
    const char* report;
    void (*connect)(std::function<void(bool)>);
    const std::string* sessionKey;
};
constexpr Connector connectors[] = {
    {PellSocApi::VKMOBILE, "onVKConnected", &VKConnect::connect, nullptr},
    {PellSocApi::OKMOBILE, "onOKConnected", &OKConnect::connect, &OKConnect::auth_key},
    {PellSocApi::MMMOBILE, "onMMConnected", &MMConnect::connect, &MMConnect::auth_key},
};

// What was meant for the player who leaves.
void dropLeftovers() {
    ServerLoader::getInstance().cancelCurrentLoad();
    SyncDialog::dropConflict();
    UserMail::forget();
    GiftManager::instance().setData(rt::Value::record({{"list", rt::Value::list()}}));
    PostingManager::resetPostData();
}

} // namespace

// -- the logins

rt::Owner* MobileNetworkingManager::beginStep() {
    step = std::make_unique<rt::Owner>();
    return step.get();
}

void MobileNetworkingManager::rememberNetwork(const std::string& network) {
    SharedManager::setSetting(SharedManager::KEY_LAST_SN_CONNECT, "sn", network);
}

void MobileNetworkingManager::connectTo(const std::string& network, bool showLoader, bool blockTouch) {
    Log::i("connectTo::", network);
    if (PellSocApi::getNetworkNameByKey(network) != network) return;
    switching = true;
    if (!isPlaying()) {
        if (blockTouch) Root3d::instance->setTouchable(false);
        if (showLoader) LevelLoadingPanel::getInstance().showWithoutCook();
    }
    if (!NetworkChecker::getInstance().networkAvailable(false)) {
        Log::i("continueConnection:: no network available");
        return goOffline();
    }
    Log::i("continueConnection:: network is available, connecting to network:", network);
    try {
        logIn(network);
    } catch (const std::exception& error) {
        Log::e("connectTo:: error", error);
        unlockGame();
    }
}

void MobileNetworkingManager::logIn(const std::string& network) {
    if (network == PellSocApi::NO) return goOffline();
    login = std::make_unique<rt::Owner>();
    if (network == PellSocApi::FBMOBILE) return doFBConnect();
    for (const Connector& each : connectors) {
        if (network != each.network) continue;
        each.connect(OwnedCall<bool>(login.get(), [&each](bool success) {
            Log::i(fmt::format("MobileNetworkingManager.{}: success={}", each.report, success));
            if (!success) return onNetworkSwitchDone(PellSocApi::NO);
            rememberNetwork(each.network);
            onNetworkSwitchDone(each.network,
                                each.sessionKey ? rt::Value::record({{"auth_key", *each.sessionKey}}) : rt::Value());
        }));
    }
}

// -- without a login

void MobileNetworkingManager::goOffline() {
    Log::i("goOffline::");
    rememberNetwork(PellSocApi::NO);
    stopWaitingForNetwork();
    onNetworkSwitchDone(PellSocApi::NO);
    Connection::clearUserData(PellSocApi::NO);
    MinerManager::setEnabled(false);
}

void MobileNetworkingManager::goOfflineWithSoc() {
    Log::i("goOfflineWithSoc::");
    const std::string network = PellSocApi::getNetworkNameByKey(getSocNetCon());
    enterNetwork(network);
    stayOnNetwork({}, false);
    Connection::finishLastRun();
    Connection::clearUserData(network);
}

void MobileNetworkingManager::tryToRestoreLastSession(bool success) {
    Log::i("[MobileNetworkingManager] tryToRestoreLastSession ::", success, getSocNetCon());
    if (success && hasSocNetCon()) {
        LevelLoadingPanel::getInstance().createContent();
        return connectTo(getSocNetCon());
    }
    if (hasSocNetCon()) {
        goOfflineWithSoc();
        restoreWhenOnline();
    } else {
        goOffline();
    }
    Connection::emulateBoostersTimersChecking();
    Connection::sendSaveToMobServer();
}

void MobileNetworkingManager::restoreWhenOnline() {
    static bool listening = false;
    if (std::exchange(listening, true)) return;
    Log::i("addListener tryRestoreSocSession");
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, rt::forever(), [] {
        if (!NetworkChecker::getInstance().networkAvailable(false)) return;
        Log::i("try restore session. Net Available");
        isNeedForceInitApi = true;
        Connection::sendSaveToMobServer(false, PellSocApi::network());
        Connection::up();
        tryToRestoreLastSession(true);
    });
}

// -- the switch

void MobileNetworkingManager::onNetworkSwitchDone(const std::string& network, const rt::Value& startParams) {
    const std::string previous = PellSocApi::network();
    enterNetwork(network);
    if (network == PellSocApi::NO && previous != network) WebLogin::forget(previous);
    if (network == previous)
        return stayOnNetwork(startParams, network != PellSocApi::NO && std::exchange(isNeedForceInitApi, false));

    switching = true;
    playerAwaited = true;
    isNeedForceInitApi = false;
    saveSignType(network == PellSocApi::NO ? SignType::NONE : SignType::UID);
    saveSocNetCon(network);
    if (network == PellSocApi::NO && previous == PellSocApi::FBMOBILE) {
        Log::i("Logout Facebook");
        FacebookModule::instance().logout();
    }
    PellSocApi::init(startParams, {beginStep(), onSocApiInited});
    if (playerAwaited) { // a slow network outlasts the spinner, and the last player must not play on in this save
        Connection::leaveForeignSave();
        Connection::clearUserData(network);
    }
    InAppPurchaseManger::init();
    showProgress();
}

// The queue is emptied while the old code is still in force: each command ends in the save of its own network.
void MobileNetworkingManager::enterNetwork(const std::string& network) {
    Log::i("[MobileNetworkingManager] onNetworkSwitchDone ::", PellSocApi::network(), "->", network);
    login.reset();
    if (WebBrowser::onScreen) WebBrowser::close();
    if (network != PellSocApi::network()) {
        step.reset();
        dropLeftovers();
        QuestManager::instance().setLocalStorage(nullptr); // the new one's come with its player
    }
    PellSocApi::setNetwork(network);
}

void MobileNetworkingManager::stayOnNetwork(const rt::Value& startParams, bool newAdapter) {
    Log::i(" onNetworkSwitchDone return ");
    ktAppStart();
    const auto checkPlayer = [] { // somebody else may have logged in on the same network
        const rt::Value save = Connection::load();
        if (playerAwaited || InterimSave::is(save) || save["user"]["uid"].text() != Connection::getUserID()) onSocApiInited();
    };
    if (newAdapter) PellSocApi::init(startParams, {beginStep(), checkPlayer});
    TimeoutUtil::timeout(
        rt::forever(), unlockDelay,
        [network = PellSocApi::network()] {
            if (login || network != PellSocApi::network()) return; // another login has begun
            unlockGame();
        },
        TimeoutUtil::OnClear::Keep);
}

void MobileNetworkingManager::onSocApiInited() {
    Log::i("onSocApiInited");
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

    // Play must wait for the server: on a new device the save still has a beginner.
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::AUTH_OK, step.get(), [] {
        Connection::GLOBAL_DISPATCHER().off(NetworkEvent::AUTH_OK, step.get());
        unlockGame();
    });
    Main::updateGameState();
    TimeoutUtil::timeout(step.get(), unlockDelay, showProgress);
    ktAppStart();
    checkMoneyBack();
    Connection::getStock();
}

void MobileNetworkingManager::showProgress() {
    if (switching && !isPlaying()) LevelLoadingPanel::getInstance().showWithoutCook();
}

void MobileNetworkingManager::unlockGame() {
    switching = false;
    LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
    if (!WebBrowser::onScreen) Root3d::instance->setTouchable(true);
    Display::getInstance().updateSocNetworkPanelState();
    if (!MainPanel::instance) return;
    // The map sees to these only when the level changes, and the new player may stand on the same one.
    MainPanel::instance->setBtnWheelVisible(WheelOfFortuneManager::canShow());
}

void MobileNetworkingManager::userClean() {
    const int running = Main::player.currentLevel();
    Main::player = User();
    Main::player.socData = PellSocApi::socApiUser() ? PellSocApi::socApiUser() : std::make_shared<SocApiUser>();
    if (isPlaying()) Main::player.setCurrentLevel(running); // a connection may come back in the middle of a level
    UserBoosters::setList(rt::Value::list());
    Userlevels::setLevels(rt::Value::list());
}

} // namespace hollyfen
