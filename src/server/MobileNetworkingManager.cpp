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
    // `getSaveSignType` reads from the current save whether the player has ever logged in. `saveSignType` also stores this in the
    // guest's save.
    saveSignType(getSaveSignType());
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
    checkConnectionType();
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
void MobileNetworkingManager::initGS(OwnedCallback<> onDone) {
    Log::i("[MobileNetworkingManager] initGS ::", gameService != nullptr, bool(onDone), currLocSaveSign != SignType::UID);
    if (gameService) { // the player has already signed in or has tried to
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
    const auto onSignInEnded = [] {
        if (gameService->authenticated) saveGSuid();
        saveGSname(); // also stores that there was no sign-in
        checkConnectionType();
    };
    // A caller that passes `onDone` must do these steps itself.
    gameService->signIn(onDone ? onDone : OwnedCallback<>(onSignInEnded));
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

// -- requests and reports that are sent once after each start

// Sends the first requests of this run, and opens the first dialogs. In spite of its name, this function does not check the
// connection, but only whether the player has ever logged in. Must be called when the sign-in to the device's game services has
// ended or is not possible. Later calls only hide the spinner.
void MobileNetworkingManager::checkConnectionType() {
    Log::i("[MobileNetworkingManager] checkConnectionType");
    if (!isSwitchingNetwork)
        LevelLoadingPanel::getInstance().hideSuperImmortalSpinner(); // a running login still needs the spinner
    if (connectionTypeChecked) return;
    connectionTypeChecked = true;
    const bool hasEverLoggedIn = currLocSaveSign == SignType::UID;
    if (hasEverLoggedIn) {
        restoreSessionWhenOnline();
    } else {
        // Players who have logged in before get the following steps with their next login, see `onUpgradeChecked`.
        Connection::emulateBoostersTimersChecking(); // updates the remaining time of the player's amulets
        Connection::sendSaveToMobServer();
        APN::subscribe();
        ktAppStart();
        checkMoneyBack();
        Connection::getStock();
    }
    StartDialogManagerMobile::startMainMenuWindows();
    if (Main::player.hasPlayedBefore != 0) {
        Actions::checkActions();
        SeedPacksList::checkAction();
    }
    Connection::isActionDialogWasShown = false;
    // Until now, `isActionDialogWasShown` was true, so the dialog about sales could not open. If the data about sales has already
    // arrived, the dialog can open now.
    ActionDialogMobile::openIfSalesExist();
}

// Asks the save server whether the player gets a refund.
void MobileNetworkingManager::checkMoneyBack() {
    Log::i("MobileNetworkingManager checkMoneyBack::");
    constexpr bool force = false;
    Connection::sendSaveToMobServer(force, {}, Connection::MOBILE_METHOD_MONEY_BACK);
}

// Reports the start of the game to the analytics services.
void MobileNetworkingManager::ktAppStart() {
    if (!KontagentApiWrapperMobile::ktAppStartStatSent) {
        Log::i("[KT]:21");
        KontagentApiWrapperMobile::instance().trackAppStart(Main::isInstall, PellSocApi::KT_network_user_id());
        KontagentApiWrapperMobile::ktAppStartStatSent = true;
        SharedManager::setSetting(SharedManager::KEY_UINFO, "uid", Device::getSomeID());
        Connection::SaveTransaction::write();
    }
    FBMNetwork::AppEvent_EVENT_NAME_ACTIVATED_APP();
}

// -- `SignType`, which says whether the player has ever logged in on this device

void MobileNetworkingManager::saveSignType(unsigned level) {
    const unsigned storedLevel = unsigned(Connection::load(PellSocApi::NO)["currLocSaveSign"].integer());
    const unsigned highestLevel = std::max({currLocSaveSign, storedLevel, level});
    currLocSaveSign = std::min(highestLevel, SignType::UID);
    Connection::save(rt::Value::record({{"currLocSaveSign", currLocSaveSign}}), PellSocApi::NO);
    Log::i("[MobileNetworkingManager] saveSignType :: current locSaveSign:", currLocSaveSign);
}

unsigned MobileNetworkingManager::getSaveSignType() {
    return unsigned(Connection::load()["currLocSaveSign"].integer(SignType::NONE));
}

bool MobileNetworkingManager::isPlaying() { return Display::isGame() || Display::isMinesweeperGame(); }

} // namespace hollyfen
