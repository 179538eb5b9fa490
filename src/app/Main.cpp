#include "app/Main.h"

#include "analytics/AttributionTrackerData.h"
#include "analytics/GameLoadingMonitor.h"
#include "analytics/KontagentApiWrapperMobile.h"
#include "analytics/Track.h"
#include "analytics/notifications/CorvidCoreMobile.h"
#include "app/Display.h"
#include "app/GameApiProvider.h"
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
void logLaunchArguments(const rt::Value& arguments, const char* reason) {
    rt::Value shown = rt::Value::list();
    for (const rt::Value& argument : arguments.items())
        shown.push(rt::withoutQuery(argument.isText() ? argument.text() : rt::json::write(argument)));
    Log::add("[Main] onInvoke ::", rt::json::write(shown), reason);
}

bool isIos4Or5(const std::string& system) {
    return system.find("OS 4") != std::string::npos || system.find("OS 5") != std::string::npos;
}

} // namespace

Main::Main() {
    instance = this;
    GameApiProvider::registerGameApi();
}

Main::~Main() {
    if (instance == this) instance = nullptr;
    hasLastRunCrashed_.reset();
    // Dispose the map here. If another screen is shown, the map is not on the stage, so the stage does not dispose it.
    Map* const lastMap = std::exchange(map, nullptr);
    if (lastMap) lastMap->dispose();
}

// Called when the launcher has loaded the first pictures and creates the object of class Main. Starts to listen for events that
// concern the whole game.
void Main::onCreated() {
    Log::add("[Main] Main :: Compiler constants :: debug:false");
    AttributionTrackerData::startTracking(); // finds out through which advertisement the player has come to the game

    // When the launcher adds this object to the stage, init() continues the start of the game.
    on(ADDED_TO_STAGE, this, &Main::init);

    // LAUNCHED: the player has started the game, for example through a link. ACTIVATE: the player has returned to the game.
    // DEACTIVATE: the player has left the game.
    rt::app().on(rt::App::LAUNCHED, this, &Main::onInvoke);
    rt::app().on(rt::App::ACTIVATE, this, &Main::onActivate);
    rt::app().on(rt::App::DEACTIVATE, this, &Main::onDeactivate);

    // The player has tapped a notification.
    rt::device().notifications->on(rt::devices::Notifications::OPENED, this,
                                   [this](rt::Event& event) { onNotification(event.data); });

    timeoutUtil_.init(); // counts the time for delayed calls
    GameLoadingMonitor::reportEvent("created_main");
}

// -- steps from the start of the game to the menu

void Main::init() {
    off(ADDED_TO_STAGE, this, &Main::init);
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, this, &Main::networkCheckerReady);
    Connection::readUrls(rt::json::parse(Res::mob_urls).value_or(rt::Value()));
    NetworkChecker::getInstance().startChecking(/*forced=*/true); // calls networkCheckerReady() soon, even without a connection
}

// Called when the internet connection was checked for the first time. Continues the start of the game, even without a connection.
void Main::networkCheckerReady() {
    NetworkChecker::getInstance().off(NetworkChecker::STATUS, this, &Main::networkCheckerReady);

    const std::string system = rt::device().info->operatingSystem();
    Log::add("[Main] System ::", system, Dim::pixelWidth, "x", Dim::pixelHeight, "dpi", Dim::DPI);

    rt::app().on(rt::App::KEY, this, &Main::onKeys); // the keys "back" and "menu"

    // The game is now active, unless the player has already left it.
    if (rt::app().isInForeground()) onActivate();

    // Prepare the animated figures, the spelling of Russian names, and the notifications. iOS 4 and 5 get no notifications.
    SkelObject::init();
    Translit::init();
    isIOS5 = isIos4Or5(system);
    if (!isIOS5) CorvidCoreMobile::instance().init();

    // Read the start parameters from the command line. Create the panels that several screens share.
    launchParams_ = startParameters();
    createSharedPanels();

    // Connect to the player's social network. When this is done, loadLanguage() continues the start.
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

// Called during the start of the game, when the player's profile and friends have loaded. Loads the game's texts in the player's
// language. Then logIn() continues the start.
void Main::loadLanguage() {
    Track::app_inited();
    PellSocApi::GLOBAL_DISPATCHER().off(NetworkEvent::INIT_OK, this, &Main::loadLanguage);
    notifyLauncher(PRELOADER_STEP); // moves the progress bar on

    // LANG_READY means that the texts are loaded. Listen for it first, because load() can send it immediately.
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::LANG_READY, this, &Main::logIn);

    // Use the language that is stored in the settings. At the first start, there is none. Then use the device's language, or
    // English if the game does not have the device's language.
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

// Called when the player's progress has loaded. Opens the menu behind the startup screen.
void Main::initGui() {
    Track::app_authed();
    Connection::GLOBAL_DISPATCHER().off(NetworkEvent::AUTH_OK, this, &Main::initGui);
    notifyLauncher(PRELOADER_STEP); // moves the progress bar on
    Log::add("Main::initGui");

    Display::getInstance().initSplash(); // opens the menu

    // Adapt the game to the size of the screen, now and whenever this size changes.
    DimensionManager::dispatcher().on(DimensionManager::RESIZE, this, &Main::onResize);
    onResize();

    // Tell the launcher that the menu is ready. The launcher removes the startup screen, and then sends the event
    // NetworkEvent::PRELOADER_END. Then startMenu() starts the remaining services.
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::PRELOADER_END, this, &Main::startMenu);
    notifyLauncher(PRELOADER_END);
}

// Called when the startup screen has disappeared and the player sees the menu. This is the last step of the start.
void Main::startMenu() {
    Connection::GLOBAL_DISPATCHER().off(NetworkEvent::PRELOADER_END, this, &Main::startMenu);
    map = &Map::getInstance(); // creates the map, but does not show it yet
    Track::app_complete();

    // Start the remaining services.
    MobileNetworkingManager::init(); // statistics, server addresses and the device's game services
    AskFriendsManager::init();       // on a new day, the player can ask friends for help again
    KontagentApiWrapperMobile::instance().api.trackPageRequest(PellSocApi::KT_network_user_id());

    // If the player was logged in to a social network when the game was closed, log them in again.
    MobileNetworkingManager::tryToRestoreLastSession();
}

// -- state

// Called when new data about the player has arrived, for example from the game server. First updates `player`, and then
// everything on the screen that shows the player's data.
void Main::update_user(rt::Event& event) {
    // Copy the data, because the original belongs to the event's sender and must not change.
    rt::Value user = event.data.copy();

    // Store the data in `player`. The server may know more levels than this version of the game, so limit the level first.
    const int previousLevel = player.level();
    if (user["level"].integer() > MAX_LVL_AVAILABLE) user.set("level", MAX_LVL_AVAILABLE);
    player.updateFromObject(user);

    // The server's number of lives can be too low. For example, it may not know yet that the player has won a level and gets a
    // life back. So replace the number by the right one, which updateLivesFromSave() calculates from the player's stored
    // progress.
    if (user.has("life")) Map::updateLivesFromSave();

    // The server can also assign the player to a test group. Ignore this, because all players get the same game.
    player.ab_test = User::TEST_GROUP_DEFAULT;

    // The player's profile on the social network also contains the level.
    if (PellSocApi::socApiUser()) PellSocApi::socApiUser()->level = player.level();

    // If the player has reached a new level, update the map. The previous level is 0 if the player's data was not loaded yet.
    const bool hasLevelChanged = previousLevel != 0 && previousLevel != player.level();
    if (hasLevelChanged && Display::isMap()) Display::dispEvent(GuiEvent::UPDATE_MAP, rt::Value::record({{"updateMap", true}}));

    // Update everything else that shows the player's data, for example the number of lives.
    Display::dispEvent(GuiEvent::UI_UPDATE_USER);
}

// Called when the player has logged in to a social network or logged out, after the list of friends has loaded. Loads the
// player's progress, and shows the right player and friends.
void Main::updateGameState() {
    const bool isGuest = PellSocApi::isNO(), hasMap = map && map->isInited; // a guest is a player without a login

    // Load the player's photo for the map. A guest gets the photo that is stored on this device.
    if (hasMap) map->loadMe(/*fromStore=*/isGuest);

    // Start to load the player's progress: after a login from the game server if possible, and after a logout from this device.
    Connection::auth();

    Display::getInstance().updateSocNetworkPanelState(); // updates the login buttons

    // Show the friends, who are already loaded, on the map. If the player has not opened the map yet, the map shows them when it
    // is created.
    if (hasMap) {
        map->onFriendsLoaded();
        Display::dispEvent(GuiEvent::UPDATE_MAP);
    } else {
        isNeedLoadFriendsOnMap = true;
    }

    // The map's panel has a login button, which is only visible for guests.
    if (auto* const panel = dynamic_cast<MainPanelMobile*>(MainPanel::instance)) panel->updateSocNetworkPanel();
}

const rt::Value& Main::getTopScoresByLevel(int level) const {
    static const rt::Value none;
    const auto list = topScores_.find(level);
    return list == topScores_.end() ? none : list->second;
}

void Main::setTopScoresByLevel(int level, rt::Value list) { topScores_[level] = std::move(list); }
void Main::fadeInFromScreen(const rt::Bitmap& picture) { Root3dAsset::fadeInFromScreen(picture); }

// Called when the player sends a report to the support team. Returns a long text that describes the state of the current level.
std::string Main::getApplicationDump() const {
    if (!Display::isGame()) return "NO GAME DUMP"; // no level is open

    // The text consists of a title, the state of the level, the state of its field, and the running animations.
    const std::string line(58, '*');
    const BubbleMain* const level = BubbleMain::getInstance();
    const BubbleField* const field = level ? level->field() : nullptr;
    return line + "\n DUMP\n" + line + "\n" + (level ? level->getDump() : "BubbleMain is NULL") + "\n\n" +
           (field ? field->getDump() : "BubbleField is NULL") + "\n\n" + BubbleAnimator::getDump();
}

// -- links and notifications

// Called when the player starts the game, and when they start it again while it is running, for example through a link.
// `event.data` is the list of command-line arguments.
void Main::onInvoke(rt::Event& event) {
    logLaunchArguments(event.data, "standard");

    // Find a link in the arguments. Each argument is either a link or a start parameter such as "network=vkm".
    const auto& arguments = event.data.items();
    const auto isLink = [](const rt::Value& argument) { return !isStartParameter(argument.text()); };
    const auto link = std::ranges::find_if(arguments, isLink);
    if (link == arguments.end()) return;

    // Store the link. An advertising link can contain the code of a reward for the player.
    Connection::invokeArguments = link->text();

    // sendAdLinkData() reads the stored link and asks the server for the reward. After the start of the game, this happens by
    // itself. If it has already happened, do it again now for the new link.
    const bool hasCheckedLink = Connection::IsSendAdLinkDataComplte;
    if (hasCheckedLink) {
        Connection::IsSendAdLinkDataComplte = false; // becomes true when the new link has been handled
        Connection::sendAdLinkData();
    }
}

void Main::onNotification(const rt::Value& argument) {
    logLaunchArguments(rt::Value::list({argument}), "notification");
    const rt::Value notice = argument.isText() ? rt::json::parse(argument.text()).value_or(rt::Value()) : argument;
    if (!notice.isRecord()) return Log::w("[Main] onInvoke :: The notification's argument is not a record");
    if (notice.has("id")) KontagentApiWrapperMobile::instance().trackEvent("push_new_click/" + notice["id"].text());
}

} // namespace hollyfen
