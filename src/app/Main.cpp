#include "app/Main.h"

#include "analytics/AttributionTrackerData.h"
#include "analytics/GameLoadingMonitor.h"
#include "analytics/KontagentApiWrapperMobile.h"
#include "analytics/Track.h"
#include "analytics/notifications/CorvidCoreMobile.h"
#include "app/Display.h"
#include "app/GameShell.h"
#include "assets/Res.h"
#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "base/DimensionManager.h"
#include "base/GuiEvent.h"
#include "base/SharedManager.h"
#include "base/lang/LangManager.h"
#include "base/lang/Translit.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleMain.h"
#include "level/field/BubbleAnimator.h"
#include "level/field/BubbleField.h"
#include "map/MainPanelMobile.h"
#include "map/Map.h"
#include "map/SettingsPanelMobile.h"
#include "runtime/app/App.h"
#include "runtime/data/Json.h"
#include "runtime/device/Device.h"
#include "runtime/display/Stage.h"
#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "social/AskFriendsManager.h"
#include "social/PellSocApi.h"
#include "social/SocNetworkButtonMobile.h"
#include "social/SocNetworkPanelMobile.h"
#include "toolkit/effects/SkelObject.h"

#include <algorithm>

namespace hollyfen {
namespace {

void notifyLauncher(const char* type) { rt::stage().dispatch(type); }

// Returns true for an argument such as "network=vkm", and false for a link, in which a ":" comes before the first "=".
bool isStartParameter(const std::string& argument) { return argument.find('=') < argument.find(':'); }

// Called when the game starts. Returns the start parameters from the command line as a record. Example: the argument
// "network=vkm" becomes the member `network` with the value "vkm".
rt::Value startParameters() {
    rt::Value parameters = rt::Value::record();
    for (const std::string& argument : rt::app().options().arguments) {
        if (!isStartParameter(argument)) continue; // for example a link

        // The name is before the equals sign, and the value is after it.
        const std::size_t equals = argument.find('=');
        parameters.set(argument.substr(0, equals), argument.substr(equals + 1));
    }
    return parameters;
}

// Writes the arguments to the log. Omits the query of each link, because the query may contain a secret signature.
void logInvocation(const rt::Value& arguments, const char* reason) {
    rt::Value shown = rt::Value::list();
    for (const rt::Value& argument : arguments.items())
        shown.push(rt::withoutQuery(argument.isText() ? argument.text() : rt::json::write(argument)));
    Log::add("[Main] onInvoke ::", rt::json::write(shown), reason);
}

bool isOldIos(const std::string& system) {
    return system.find("OS 4") != std::string::npos || system.find("OS 5") != std::string::npos;
}

} // namespace

Main::Main() {
    instance = this;
    GameShell::install();
}

Main::~Main() {
    if (instance == this) instance = nullptr;
    hasLastRunCrashed_.reset();
    // Dispose the map here. If another screen is shown, the map is not on the stage, so the stage does not dispose it.
    Map* const lastMap = std::exchange(map, nullptr);
    if (lastMap) lastMap->dispose();
}

void Main::onCreated() {
    Log::add("[Main] Main :: Compiler constants :: debug:false");
    AttributionTrackerData::start();
    on(ADDED_TO_STAGE, this, &Main::init);
    rt::app().on(rt::App::LAUNCHED, this, &Main::onInvoke);
    rt::app().on(rt::App::ACTIVATE, this, &Main::onActivate);
    rt::app().on(rt::App::DEACTIVATE, this, &Main::onDeactivate);
    rt::device().notifications->on(rt::devices::Notifications::OPENED, this,
                                   [this](rt::Event& event) { onNotification(event.data); });
    timeoutUtil_.init();
    GameLoadingMonitor::reportEvent("created_main");
}

// -- steps from the start of the game to the menu

void Main::init() {
    off(ADDED_TO_STAGE, this, &Main::init);
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, this, &Main::networkCheckerReady);
    Connection::readUrls(rt::json::parse(Res::mob_urls).value_or(rt::Value()));
    NetworkChecker::getInstance().startChecking(/*forced=*/true); // calls networkCheckerReady() soon, even without a connection
}

// Called when the connection was checked for the first time. Continues the start of the game, even without a connection.
void Main::networkCheckerReady() {
    NetworkChecker::getInstance().off(NetworkChecker::STATUS, this, &Main::networkCheckerReady);
    const std::string system = rt::device().info->operatingSystem();
    Log::add("[Main] System ::", system, Dim::pixelWidth, "x", Dim::pixelHeight, "dpi", Dim::DPI);
    rt::app().on(rt::App::KEY, this, &Main::onKeys);
    if (rt::app().isInForeground()) onActivate(); // the event App::ACTIVATE was dispatched before Main existed

    SkelObject::init();
    Translit::init();
    isIOS5 = isOldIos(system);
    if (!isIOS5) CorvidCoreMobile::instance().init(); // iOS 4 and 5 get no local notifications

    launchParams_ = startParameters();
    createSharedPanels();
    initSocialNetwork();
}

void Main::createSharedPanels() {
    settingsPanelInstance = rt::make<SettingsPanelMobile>();
    socNetworkPanelInstance = rt::make<SocNetworkPanelMobile>();
    socNetworkButtonInstance = rt::make<SocNetworkButtonMobile>();
}

void Main::initSocialNetwork() {
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::UPDATE_USER, this, &Main::update_user);
    notifyLauncher(PRELOADER_STEP);
    PellSocApi::GLOBAL_DISPATCHER().on(NetworkEvent::INIT_OK, this, &Main::loadLanguage);
    PellSocApi::init(launchParams_);
}

void Main::loadLanguage() {
    Track::app_inited();
    PellSocApi::GLOBAL_DISPATCHER().off(NetworkEvent::INIT_OK, this, &Main::loadLanguage);
    notifyLauncher(PRELOADER_STEP);
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::LANG_READY, this, &Main::logIn);
    const std::string deviceLanguage = rt::device().info->language();
    const std::string defaultLanguage = LangManager::isValidLang(deviceLanguage) ? deviceLanguage : LangManager::EN;
    const rt::Value storedLanguage =
        SharedManager::getOrSetSettingByDefaultVal(SharedManager::KEY_COOKIES, SharedManager::LANG, defaultLanguage);
    LangManager::load(storedLanguage.text());
}

void Main::logIn() {
    Connection::GLOBAL_DISPATCHER().off(NetworkEvent::LANG_READY, this, &Main::logIn);
    SoundManager::loadAll();
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::AUTH_OK, this, &Main::initGui);
    MobileNetworkingManager::goOfflineWithSoc(); // opens the save of the player's last login to a social network
    Connection::auth();
}

void Main::initGui() {
    Track::app_authed();
    Connection::GLOBAL_DISPATCHER().off(NetworkEvent::AUTH_OK, this, &Main::initGui);
    notifyLauncher(PRELOADER_STEP);
    Log::add("Main::initGui");
    Display::getInstance().initSplash();
    DimensionManager::dispatcher().on(DimensionManager::RESIZE, this, &Main::onResize);
    onResize();
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::PRELOADER_END, this, &Main::startMenu);
    notifyLauncher(PRELOADER_END); // the launcher removes the startup screen, and then dispatches NetworkEvent::PRELOADER_END
}

// Called when the startup screen has disappeared. The menu is already open. Starts the remaining services and restores the
// player's last login.
void Main::startMenu() {
    Connection::GLOBAL_DISPATCHER().off(NetworkEvent::PRELOADER_END, this, &Main::startMenu);
    map = &Map::getInstance(); // creates the map, but does not show it yet
    Track::app_complete();
    MobileNetworkingManager::init();
    AskFriendsManager::init();
    KontagentApiWrapperMobile::instance().api.trackPageRequest(PellSocApi::KT_network_user_id());
    MobileNetworkingManager::tryToRestoreLastSession();
}

// -- state

// Called when new data about the player has arrived. First updates `player`, and then the screen.
void Main::update_user(rt::Event& event) {
    rt::Value user = event.data.copy(); // the original belongs to the event's sender and must not change
    const int previousLevel = player.level();
    if (user["level"].integer() > MAX_LVL_AVAILABLE) user.set("level", MAX_LVL_AVAILABLE);
    player.updateFromObject(user);
    // Correct two values that updateFromObject() has copied from `user`:
    // - The number of lives can be too low, because the server learns later that the player has won a life back.
    // - All players get the same game, so the test group is always the same.
    if (user.has("life")) Map::updateLivesFromSave();
    player.ab_test = User::TEST_GROUP_DEFAULT;
    if (PellSocApi::socApiUser()) PellSocApi::socApiUser()->level = player.level();

    const bool hasLevelChanged = previousLevel != 0 && previousLevel != player.level(); // 0: the player's data was not loaded yet
    if (hasLevelChanged && Display::isMap()) Display::dispEvent(GuiEvent::UPDATE_MAP, rt::Value::record({{"updateMap", true}}));
    Display::dispEvent(GuiEvent::UI_UPDATE_USER);
}

// Called when the player has logged in to a social network or logged out.
void Main::updateGameState() {
    const bool isGuest = PellSocApi::isNO(), hasMap = map && map->isInited;
    if (hasMap) map->loadMe(/*fromStore=*/isGuest); // loads the player's photo
    Connection::auth();                             // loads the player's progress
    Display::getInstance().updateSocNetworkPanelState();
    if (hasMap) {
        map->onFriendsLoaded();
        Display::dispEvent(GuiEvent::UPDATE_MAP);
    } else {
        isNeedLoadFriendsOnMap = true;
    }
    if (auto* const panel = dynamic_cast<MainPanelMobile*>(MainPanel::instance)) panel->updateSocNetworkPanel();
}

const rt::Value& Main::getTopScoresByLevel(int level) const {
    static const rt::Value none;
    const auto list = topScores_.find(level);
    return list == topScores_.end() ? none : list->second;
}

void Main::setTopScoresByLevel(int level, rt::Value list) { topScores_[level] = std::move(list); }
void Main::fadeInFromScreen(const rt::Bitmap& picture) { Root3dAsset::fadeInFromScreen(picture); }

std::string Main::getApplicationDump() const {
    if (!Display::isGame()) return "NO GAME DUMP";
    const std::string line(58, '*');
    const BubbleMain* const level = BubbleMain::getInstance();
    const BubbleField* const field = level ? level->field() : nullptr;
    return line + "\n DUMP\n" + line + "\n" + (level ? level->getDump() : "BubbleMain is NULL") + "\n\n" +
           (field ? field->getDump() : "BubbleField is NULL") + "\n\n" + BubbleAnimator::getDump();
}

// -- links and notifications

void Main::onInvoke(rt::Event& event) {
    logInvocation(event.data, "standard");
    const auto& arguments = event.data.items();
    const auto isLink = [](const rt::Value& argument) { return !isStartParameter(argument.text()); };
    const auto link = std::ranges::find_if(arguments, isLink);
    if (link == arguments.end()) return;
    Connection::invokeArguments = link->text(); // an advertising link can contain the code of a reward
    // Soon after its start, the game checks by itself whether there is such a link. If it has already done so, check again now.
    const bool hasCheckedLink = Connection::IsSendAdLinkDataComplte;
    if (hasCheckedLink) {
        Connection::IsSendAdLinkDataComplte = false; // until the server has responded
        Connection::sendAdLinkData();
    }
}

void Main::onNotification(const rt::Value& argument) {
    logInvocation(rt::Value::list({argument}), "notification");
    const rt::Value notice = argument.isText() ? rt::json::parse(argument.text()).value_or(rt::Value()) : argument;
    if (!notice.isRecord()) return Log::w("[Main] onInvoke :: The notification's argument is not a record");
    if (notice.has("id")) KontagentApiWrapperMobile::instance().trackEvent("push_new_click/" + notice["id"].text());
}

} // namespace hollyfen
