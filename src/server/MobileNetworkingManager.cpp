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
bool& hasStartContinued = connectionTypeChecked; // a clearer name for this variable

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

// Shows the player that there are sales. The code calls a sale an "action".
void announceSales() {
    Actions::checkActions();      // sales of items
    SeedPacksList::checkAction(); // sales of gold
}

// Opens the menu's window about sales, now or when the server has sent the sales.
void openSalesWindowInMenu() {
    Connection::isActionDialogWasShown = false; // in spite of its name, true until now, to keep the window closed
    ActionDialogMobile::openIfSalesExist();
}

void reportStart() {
    Log::i("[KT]:21");
    KontagentApiWrapperMobile::instance().trackAppStart(Main::isInstall, PellSocApi::KT_network_user_id());
    KontagentApiWrapperMobile::ktAppStartStatSent = true;
    // The device keeps its current id from now on, even if the device's advertising id becomes known later.
    SharedManager::setSetting(SharedManager::KEY_UINFO, "uid", Device::getSomeID());
    Connection::SaveTransaction::write();
}

} // namespace

void MobileNetworkingManager::init() {
    Log::i("[MobileNetworkingManager] init");
    isInitialized = true;
    Connection::initFromJSONs();
    loadHasEverLoggedIn();
    readDeviceIds();
    startStatistics();
    if (NetworkChecker::isOnline()) return initAPIs();

    Log::i("[MobileNetworkingManager] init :: network is not available, so can't init APIs!");
    stopWaitingForSignIn(); // the player can already play without a connection
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, &networkWaitOwner, [] {
        if (!NetworkChecker::isOnline()) return;
        stopWaitingForNetwork();
        initAPIs();
    });
}

void MobileNetworkingManager::readDeviceIds() {
    udid = Device::getUDID();
    adv_id = Device::getADVID();
    orvo_id = Device::getNID(); // a random id for this installation
    Log::i("| [GET UDID]", udid);
    Log::i("| [GET ADVID]", adv_id);
    Log::i("| [GET ORVOID]", orvo_id);
}

// "Orvo" is our own statistics service.
void MobileNetworkingManager::startStatistics() {
    redirectSimpleLogger(); // the statistics write their messages to `SimpleLogger`
    OrvoReferral::init();
    OrvoReferral::report(); // the link through which the player has found the game
    device_is_tablet = Device::getDeviceType();
    device_name = Device::getDeviceName();
    reportInstallation();
    initOrvoStat();
    OrvoStatWrapper::trackLaunch();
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

void MobileNetworkingManager::initGS() {
    const bool isFirstCall = gameService == nullptr;
    Log::i(fmt::format("[MobileNetworkingManager] initGS :: {} false {}", !isFirstCall, !hasEverLoggedIn()));
    if (isFirstCall) return signInToGameServices();
    if (gameService->authenticated) stopWaitingForSignIn();
}

// Called at the start of the game. Signs the player in to the device's game services (achievements and leaderboards). The start
// of the game waits for the end of the sign-in, but at most 30 seconds.
void MobileNetworkingManager::signInToGameServices() {
    gameService = std::make_shared<GP>();
    if (!gameService->isSupported()) return stopWaitingForSignIn();

    // Show the spinner only in the menu, because it blocks all taps.
    if (Display::isMenu()) LevelLoadingPanel::getInstance().showWithoutCook();
    rt::timers().afterMilliseconds(signInTimeout, rt::permanentOwner(), [] {
        if (!hasStartContinued) stopWaitingForSignIn();
    });
    gameService->signIn([] {
        if (gameService->authenticated) saveGSuid();
        saveGSname(); // also stores that there was no sign-in
        stopWaitingForSignIn();
    });
}

void MobileNetworkingManager::saveGSuid(const std::string& id) {
    gs_uid = id.empty() && gameService ? gameService->playerId : id;
    Connection::load(); // creates the save if there is none
    Connection::save(rt::Value::record({{"gc_uid", gs_uid}}));
    Connection::openSaveOfSignedInGuest();
}

void MobileNetworkingManager::saveGSname() { gsName = gameService && gameService->authenticated ? "GPG" : "LOC"; }

void MobileNetworkingManager::submitScore(int score) {
    if (gameService && gameService->authenticated) gameService->submitScore(score);
}

// -- after the start of the game

void MobileNetworkingManager::checkConnectionType() {
    Log::i("[MobileNetworkingManager] checkConnectionType");
    if (!isPlayerWaiting) LevelLoadingPanel::getInstance().hideSuperImmortalSpinner(); // a running login still needs the spinner
    if (hasStartContinued) return;
    hasStartContinued = true;
    continueStart();
}

// Called once, when the sign-in to the device's game services has ended or is not possible. Sends the first requests, and opens
// the first windows.
void MobileNetworkingManager::continueStart() {
    if (hasEverLoggedIn())
        enableLoginAfterOutages(); // whenever a lost internet connection returns, the game logs the player in again
    else
        sendFirstRequestsOfGuest(); // for a player who has logged in before, the login sends these requests
    StartDialogManagerMobile::startMainMenuWindows();
    const bool isNewPlayer = Main::player.hasPlayedBefore == 0;
    if (!isNewPlayer) announceSales();
    openSalesWindowInMenu(); // or opens it later, when the server has sent the sales
}

void MobileNetworkingManager::sendFirstRequestsOfGuest() {
    updateAmuletTimes();
    Connection::sendSaveToMobServer();
    APN::subscribe(); // push notifications
    reportStartAndGetOffers();
}

void MobileNetworkingManager::reportStartAndGetOffers() {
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
    if (!KontagentApiWrapperMobile::ktAppStartStatSent) reportStart();
    FBMNetwork::AppEvent_EVENT_NAME_ACTIVATED_APP();
}

void MobileNetworkingManager::updateAmuletTimes() {
    // In spite of its name, this function updates how long the player's amulets still last.
    Connection::emulateBoostersTimersChecking();
}

// -- `SignType`, which says whether the player has ever logged in on this device

void MobileNetworkingManager::loadHasEverLoggedIn() {
    // `saveSignType` also sets `currLocSaveSign`, from which `hasEverLoggedIn` gets its result.
    saveSignType(getSaveSignType());
}

void MobileNetworkingManager::updateHasEverLoggedIn() {
    const bool isGuest = PellSocApi::isNO();
    saveSignType(isGuest ? SignType::NONE : SignType::UID); // NONE: the stored value stays the same
}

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
