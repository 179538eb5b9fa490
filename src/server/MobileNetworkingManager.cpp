#include "server/MobileNetworkingManager.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "analytics/OrvoReferral.h"
#include "analytics/OrvoStatWrapper.h"
#include "analytics/notifications/APN.h"
#include "app/Display.h"
#include "app/Main.h"
#include "assets/ServerConfig.h"
#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "base/log/SimpleLogger.h"
#include "data/Actions.h"
#include "data/SeedPacksList.h"
#include "notices/StartDialogManagerMobile.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "server/MobileDevicePropertiesUtil.h"
#include "server/NetworkChecker.h"
#include "server/ServerLoader.h"
#include "shop/ActionDialogMobile.h"
#include "social/PellSocApi.h"
#include "social/networks/FBMNetwork.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>
#include <cmath>
#include <fmt/ranges.h>

namespace hollyfen {
namespace {

using Device = MobileDevicePropertiesUtil;

constexpr double signInTimeout = 30'000; // milliseconds
constexpr const char* configBuild = "1.3.1";
// Name of the setting that is true until the analytics server has received the report about the installation of the game.
constexpr const char* unreportedInstallationKey = "untold_installation";

rt::Owner networkWaitOwner;
bool connectionTypeChecked = false;

void redirectSimpleLogger() {
    using Parts = std::vector<std::string>;
    static constexpr auto line = [](const Parts& parts) { return fmt::format("{}", fmt::join(parts, " ")); };
    SimpleLogger::overrideLogMethod("a", [](const Parts& parts) { Log::add(line(parts)); });
    SimpleLogger::overrideLogMethod("i", [](const Parts& parts) { Log::i(line(parts)); });
    SimpleLogger::overrideLogMethod("n", [](const Parts& parts) { Log::n(line(parts)); });
    SimpleLogger::overrideLogMethod("e", [](const Parts& parts) { Log::e(line(parts)); });
    SimpleLogger::overrideLogMethod("w", [](const Parts& parts) { Log::w(line(parts)); });
}

void reportInstallation() {
    const bool isFirstStart = !SharedManager::hasData(SharedManager::KEY_UINFO, "uid");
    if (isFirstStart) {
        SharedManager::setSetting(SharedManager::KEY_UINFO, "uid", Device::NO_UDID); // `ktAppStart` later stores the real id
        SharedManager::setSetting(SharedManager::KEY_UINFO, unreportedInstallationKey, true);
    }
    const bool isUnreported = SharedManager::getSetting(SharedManager::KEY_UINFO, unreportedInstallationKey).boolean();
    if (!isUnreported) return;
    KontagentApiWrapperMobile::instance().api.trackApplicationAdded(PellSocApi::KT_network_user_id(), {}, [] {
        SharedManager::setSetting(SharedManager::KEY_UINFO, unreportedInstallationKey, false);
    });
}

} // namespace

void MobileNetworkingManager::init() {
    Log::i("[MobileNetworkingManager] init");
    isInitialized = true;
    Connection::initFromJSONs();
    saveSignType(getSaveSignType()); // from now on, `hasEverLoggedIn` returns the right value
    udid = Device::getUDID();
    adv_id = Device::getADVID();
    orvo_id = Device::getNID(); // a random id for this installation
    Log::i("| [GET UDID]", udid);
    Log::i("| [GET ADVID]", adv_id);
    Log::i("| [GET ORVOID]", orvo_id);
    redirectSimpleLogger(); // the statistics write their messages to `SimpleLogger`
    OrvoReferral::init();
    OrvoReferral::report();
    device_is_tablet = Device::getDeviceType();
    device_name = Device::getDeviceName();
    reportInstallation();
    initOrvoStat();
    OrvoStatWrapper::trackLaunch();

    if (NetworkChecker::isOnline()) return initAPIs();
    Log::i("[MobileNetworkingManager] init :: network is not available, so can't init APIs!");
    checkConnectionType(); // do not wait for the sign-in to the game services
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, &networkWaitOwner, [] {
        if (!NetworkChecker::isOnline()) return;
        stopWaitingForNetwork();
        initAPIs();
    });
}

void MobileNetworkingManager::stopWaitingForNetwork() {
    NetworkChecker::getInstance().off(NetworkChecker::STATUS, &networkWaitOwner);
}

// Loads the remote configuration with the addresses of the servers. Then signs the player in to the device's game services
// (`initGS`). The address of the configuration contains the current hour, so that a cache cannot return a much older file.
void MobileNetworkingManager::initAPIs() {
    const std::string address = ServerConfig::remoteConfigUrl();
    if (address.empty()) return initGS();
    const char separator = address.find('?') == std::string::npos ? '?' : '&';
    const long long hour = std::llround(rt::wallClock() / Timestamp::HOUR);
    rt::HttpRequest request =
        ServerLoader::createRequest(fmt::format("{}{}v={}&b={}", address, separator, hour, configBuild), {});
    request.method = "GET";
    Log::i("[MobileNetworkingManager] initAPIs :: get_json_from_cdn", rt::withoutQuery(address));
    const auto applyConfig = [](const std::string& text, int status) {
        Connection::getUrlsFromJson(ServerLoader::checkedAnswer(rt::json::parse(text).value_or(rt::Value()), status));
        initGS();
    };
    const auto continueWithoutConfig = [] { initGS(); };
    ServerLoader::getInstance().enqueue(std::move(request), applyConfig, continueWithoutConfig,
                                        ServerLoader::OnCancel::CallErrorHandler);
}

// -- game services

// Signs the player in to the device's game services (achievements and leaderboards). When the sign-in has ended,
// `checkConnectionType` sends the first requests of this run.
void MobileNetworkingManager::initGS() {
    const bool hasTriedToSignIn = gameService != nullptr;
    Log::i("[MobileNetworkingManager] initGS ::", hasTriedToSignIn, "false", !hasEverLoggedIn());
    if (hasTriedToSignIn) {
        if (gameService->authenticated) checkConnectionType();
        return;
    }
    gameService = std::make_shared<GP>();
    if (!gameService->isSupported()) return checkConnectionType();

    // The spinner blocks all taps during the sign-in, so show it only in the menu.
    if (Display::isMenu()) LevelLoadingPanel::getInstance().showWithoutCook();
    rt::timers().afterMilliseconds(signInTimeout, rt::permanentOwner(), [] {
        if (!connectionTypeChecked) checkConnectionType();
    });
    gameService->signIn([] {
        if (gameService->authenticated) saveGSuid();
        saveGSname(); // also stores that there was no sign-in
        checkConnectionType();
    });
}

void MobileNetworkingManager::saveGSuid(const std::string& id) {
    gs_uid = id.empty() && gameService ? gameService->playerId : id;
    Connection::load(); // creates the save if there is none
    Connection::save(rt::Value::record({{"gc_uid", gs_uid}}));
    Connection::bindGuestToGameService();
}

void MobileNetworkingManager::saveGSname() { gsName = gameService && gameService->authenticated ? "GPG" : "LOC"; }

void MobileNetworkingManager::submitScore(int score) {
    if (gameService && gameService->authenticated) gameService->submitScore(score);
}

// -- after the start of the game

// Sends the first requests, and opens the first dialogs. Called when the sign-in to the device's game services has ended or is
// not possible. In spite of its name, this function does not check the connection.
void MobileNetworkingManager::checkConnectionType() {
    Log::i("[MobileNetworkingManager] checkConnectionType");
    if (!isPlayerWaiting) LevelLoadingPanel::getInstance().hideSuperImmortalSpinner(); // a running login still needs the spinner
    if (connectionTypeChecked) return;
    connectionTypeChecked = true;
    if (hasEverLoggedIn())
        restoreSessionWhenOnline(); // the next login then sends the first requests, see `onUpgradeChecked`
    else
        sendFirstRequestsOfGuest();

    StartDialogManagerMobile::startMainMenuWindows();
    if (Main::player.hasPlayedBefore != 0) {
        Actions::checkActions();
        SeedPacksList::checkAction();
    }
    // From now on, the dialog about sales can open. Open it immediately if the data about sales has already arrived.
    Connection::isActionDialogWasShown = false;
    ActionDialogMobile::openIfSalesExist();
}

void MobileNetworkingManager::sendFirstRequestsOfGuest() {
    Connection::emulateBoostersTimersChecking(); // updates the remaining time of the player's amulets
    Connection::sendSaveToMobServer();
    APN::subscribe();       // push notifications
    ktAppStart();           // reports the start of the game
    checkMoneyBack();       // asks for refunds
    Connection::getStock(); // asks for sales
}

void MobileNetworkingManager::checkMoneyBack() {
    Log::i("MobileNetworkingManager checkMoneyBack::");
    Connection::requestRefund();
}

// Reports the start of the game to the analytics services. Later calls in the same run only tell Facebook that the game is
// active.
void MobileNetworkingManager::ktAppStart() {
    if (!KontagentApiWrapperMobile::ktAppStartStatSent) {
        Log::i("[KT]:21");
        KontagentApiWrapperMobile::instance().trackAppStart(Main::isInstall, PellSocApi::KT_network_user_id());
        KontagentApiWrapperMobile::ktAppStartStatSent = true;
        SharedManager::setSetting(SharedManager::KEY_UINFO, "uid", Device::getSomeID()); // replaces `NO_UDID`
        Connection::SaveTransaction::write();
    }
    FBMNetwork::AppEvent_EVENT_NAME_ACTIVATED_APP();
}

// -- `SignType`, which says whether the player has ever logged in on this device

// Stores `signType` in the guest's save, unless the save already contains a higher value.
void MobileNetworkingManager::saveSignType(unsigned signType) {
    const unsigned storedSignType = unsigned(Connection::load(PellSocApi::NO)["currLocSaveSign"].integer());
    const unsigned highest = std::max({currLocSaveSign, storedSignType, signType});
    currLocSaveSign = std::min(highest, SignType::UID);
    Connection::save(rt::Value::record({{"currLocSaveSign", currLocSaveSign}}), PellSocApi::NO);
    Log::i("[MobileNetworkingManager] saveSignType :: current locSaveSign:", currLocSaveSign);
}

// Returns the value from the current save.
unsigned MobileNetworkingManager::getSaveSignType() {
    return unsigned(Connection::load()["currLocSaveSign"].integer(SignType::NONE));
}

bool MobileNetworkingManager::isPlaying() { return Display::isGame() || Display::isMinesweeperGame(); }

} // namespace hollyfen
