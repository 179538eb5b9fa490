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
constexpr const char* configBuildNumber = "1.3.1";
// Name of the setting that is true until the analytics server has received the report about the installation of the game.
constexpr const char* unreportedInstallationKey = "untold_installation";

rt::CallbackOwner networkListenerOwner;
bool connectionTypeChecked = false;
bool& isGameStartFinished = connectionTypeChecked; // a clearer name for this variable

// The statistics code writes its messages to `SimpleLogger`. Sends these messages to the game's normal log (`Log`). Each letter
// stands for a kind of message, for example "e" for an error and "w" for a warning.
void redirectSimpleLogger() {
    // A message consists of several parts. `line` joins them into one text.
    using Parts = std::vector<std::string>;
    static constexpr auto line = [](const Parts& parts) { return fmt::format("{}", fmt::join(parts, " ")); };

    SimpleLogger::overrideLogMethod("a", [](const Parts& parts) { Log::add(line(parts)); });
    SimpleLogger::overrideLogMethod("i", [](const Parts& parts) { Log::i(line(parts)); });
    SimpleLogger::overrideLogMethod("n", [](const Parts& parts) { Log::n(line(parts)); });
    SimpleLogger::overrideLogMethod("e", [](const Parts& parts) { Log::e(line(parts)); });
    SimpleLogger::overrideLogMethod("w", [](const Parts& parts) { Log::w(line(parts)); });
}

// Called at each start of the game. Reports to the statistics service that the game was installed on this device. Does so only
// once, but repeats the report at the next start if the service has not received it.
void reportInstallation() {
    // At the first start, remember that the report must be sent. All later starts find the setting "uid", the device's id.
    const bool isFirstStart = !SharedManager::hasData(SharedManager::KEY_UINFO, "uid");
    if (isFirstStart) {
        SharedManager::setSetting(SharedManager::KEY_UINFO, "uid", Device::NO_UDID); // the id is not known yet
        SharedManager::setSetting(SharedManager::KEY_UINFO, unreportedInstallationKey, true);
    }

    // Send the report. The callback is called when the service has accepted it.
    const bool isUnreported = SharedManager::getSetting(SharedManager::KEY_UINFO, unreportedInstallationKey).boolean();
    if (!isUnreported) return;
    KontagentApiWrapperMobile::instance().api.trackApplicationAdded(PellSocApi::KT_network_user_id(), {}, [] {
        SharedManager::setSetting(SharedManager::KEY_UINFO, unreportedInstallationKey, false);
    });
}

// From now on, the sales window can open. At the start of the game, it must wait for this call.
void allowSalesWindow() { Connection::isActionDialogWasShown = false; }

// Called at the start of the game, but not for new players.
void updateOffersForReturningPlayer() {
    Actions::countSalesWindow();
    SeedPacksList::checkAction(); // starts the countdown for today's special offer of gold
}

// Called once at the start of the game, when the player sees the menu. Opens the window with the current sales. If the server has
// not sent them yet, the window opens as soon as they arrive.
void openSalesWindow() {
    const bool isNewPlayer = Main::player.hasPlayedBefore == 0;
    if (!isNewPlayer) updateOffersForReturningPlayer();
    allowSalesWindow();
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

// Called once, when the menu has opened. Prepares everything that needs a server.
void MobileNetworkingManager::init() {
    Log::i("[MobileNetworkingManager] init");
    isInitialized = true;

    Connection::initFromJSONs(); // reads the server addresses and the lists of items that come with the game
    loadLoginHistory();          // finds out whether the player has ever logged in on this device
    readDeviceIds();
    startStatistics();

    // With an internet connection, load the newest configuration, and sign the player in to the device's game services. After
    // that, the start of the game continues.
    if (NetworkChecker::isOnline()) return initAPIs();

    // Without a connection, continue the start of the game now, so that the player can already play.
    Log::i("[MobileNetworkingManager] init :: network is not available, so can't init APIs!");
    hideSpinnerAndContinueStart();

    // Do the rest as soon as the connection is there. STATUS is sent whenever the connection is lost or restored.
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, &networkListenerOwner, [] {
        if (!NetworkChecker::isOnline()) return;
        stopWaitingForNetwork(); // removes this listener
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

// Called once when the game starts. Sends the first reports to the statistics services.
void MobileNetworkingManager::startStatistics() {
    redirectSimpleLogger(); // the statistics write their messages to `SimpleLogger`

    // Report through which link the player has found the game.
    OrvoReferral::init();               // finds out the link
    OrvoReferral::reportToStatistics(); // before `reportInstallation`, which also sends a part of the link

    // Store what kind of device this is. The game sends this to the servers later.
    device_is_tablet = Device::getDeviceType(); // "1" for a tablet, otherwise "0"
    device_name = Device::getDeviceName();

    reportInstallation(); // sends this report only once

    // These two calls are for another statistics service. It is switched off at the moment, so they send nothing.
    initOrvoStat();
    OrvoStatWrapper::trackLaunch();
}

void MobileNetworkingManager::stopWaitingForNetwork() {
    NetworkChecker::getInstance().off(NetworkChecker::STATUS, &networkListenerOwner);
}

// Called when the game starts, as soon as there is an internet connection. Loads the newest configuration from a server. It
// contains the addresses of the game's other servers. Then calls `initGS`, which signs the player in to the device's game
// services (achievements and leaderboards).
void MobileNetworkingManager::initAPIs() {
    const std::string address = ServerConfig::remoteConfigUrl();
    if (address.empty()) return initGS(); // there is no such server

    // Create the request. The address contains the current hour, so that a cache cannot return a much older file.
    const char separator = address.find('?') == std::string::npos ? '?' : '&';
    const long long hour = std::llround(rt::wallClock() / Timestamp::HOUR);
    rt::HttpRequest request =
        ServerLoader::createRequest(fmt::format("{}{}v={}&b={}", address, separator, hour, configBuildNumber), {});
    request.method = "GET";
    Log::i("[MobileNetworkingManager] initAPIs :: get_json_from_cdn", rt::withoutQuery(address));

    // Called with the server's answer. If the answer is unusable, `checkedAnswer` or `getUrlsFromJson` throws an exception. The
    // request then counts as failed, and `continueWithoutConfig` is called.
    const auto applyConfig = [](const std::string& text, int status) {
        Connection::getUrlsFromJson(ServerLoader::checkedAnswer(rt::json::parse(text).value_or(rt::Value()), status));
        initGS();
    };
    // Called if the request fails. The game then uses the addresses that it already has.
    const auto continueWithoutConfig = [] { initGS(); };

    // Send the request. With `CallErrorHandler`, `continueWithoutConfig` is also called if the request is cancelled.
    ServerLoader::getInstance().enqueue(std::move(request), applyConfig, continueWithoutConfig,
                                        ServerLoader::OnCancel::CallErrorHandler);
}

// -- game services

void MobileNetworkingManager::initGS() {
    const bool isFirstCall = gameService == nullptr;
    Log::i(fmt::format("[MobileNetworkingManager] initGS :: {} false {}", !isFirstCall, !hasEverLoggedIn()));
    if (isFirstCall) return signInToGameServices();
    if (gameService->authenticated) hideSpinnerAndContinueStart();
}

// Called at the start of the game. Signs the player in to the device's game services (achievements and leaderboards). The start
// of the game waits until this has ended, but at most 30 seconds.
void MobileNetworkingManager::signInToGameServices() {
    gameService = std::make_shared<GP>();
    if (!gameService->isSupported()) return hideSpinnerAndContinueStart(); // this device has no game services

    // Show a spinner while the player waits. It blocks all taps, so show it only in the menu.
    if (Display::isMenu()) LevelLoadingPanel::getInstance().showWithoutCook();

    // After 30 seconds, continue without the sign-in.
    rt::timers().afterMilliseconds(signInTimeout, rt::permanentCallbackOwner(), [] {
        if (!isGameStartFinished) hideSpinnerAndContinueStart();
    });

    // Sign in. The callback is called at the end, even if the sign-in has failed.
    gameService->signIn([] {
        if (gameService->authenticated) saveGSuid(); // stores the player's id, and opens the player's save if no level is running
        saveGSname();                                // stores "GPG" if the player is signed in, otherwise "LOC"
        hideSpinnerAndContinueStart();               // if the start has already continued, only hides the spinner
    });
}

void MobileNetworkingManager::saveGSuid(const std::string& id) {
    gs_uid = id.empty() && gameService ? gameService->playerId : id;
    Connection::load(); // creates the save if there is none
    Connection::save(rt::Value::record({{"gc_uid", gs_uid}}));
    Connection::openGuestSaveOfCurrentPlayer();
}

void MobileNetworkingManager::saveGSname() { gsName = gameService && gameService->authenticated ? "GPG" : "LOC"; }

void MobileNetworkingManager::submitScore(int score) {
    if (gameService && gameService->authenticated) gameService->submitScore(score);
}

// -- after the start of the game

void MobileNetworkingManager::checkConnectionType() {
    Log::i("[MobileNetworkingManager] checkConnectionType");
    if (!isPlayerWaiting) LevelLoadingPanel::getInstance().hideSuperImmortalSpinner(); // a running login still needs the spinner
    if (isGameStartFinished) return;
    isGameStartFinished = true;
    finishGameStart();
}

// Called once at the start of the game, when the sign-in to the device's game services has ended or is not possible. Sends the
// first requests to the servers, and opens the first windows.
void MobileNetworkingManager::finishGameStart() {
    // During a login, the game asks the servers for sales and the like. A player who has never logged in needs them now.
    const bool hasNeverLoggedIn = !hasEverLoggedIn();
    if (hasNeverLoggedIn)
        sendFirstRequestsOfGuest();
    else
        enableLoginAfterOutages(); // repeats the login whenever a lost internet connection returns

    StartDialogManagerMobile::startMainMenuWindows(); // asks the player to update the game if this version is too old

    openSalesWindow(); // now, or when the server has sent the sales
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

void MobileNetworkingManager::loadLoginHistory() {
    // `saveSignType` also sets `currLocSaveSign`, from which `hasEverLoggedIn` gets its result.
    saveSignType(getSaveSignType());
}

void MobileNetworkingManager::updateLoginHistory() {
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
