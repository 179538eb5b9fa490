#include "app/Display.h"

#include "analytics/AttributionTrackerData.h"
#include "analytics/KontagentApiWrapperMobile.h"
#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "base/Dispatchers.h"
#include "base/GameApi.h"
#include "base/GuiEvent.h"
#include "base/SharedManager.h"
#include "base/TimeoutUtil.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleMain.h"
#include "level/EndGameDialogManager.h"
#include "level/dialogs/LeaveLevelDialog.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/LevelNavigation.h"
#include "level/field/BubbleFieldMask.h"
#include "level/hud/GamePanel.h"
#include "map/MainPanelMobile.h"
#include "map/Map.h"
#include "map/MapAnimatorHF.h"
#include "map/MapZoom.h"
#include "map/MenuPanel.h"
#include "map/SettingsPanelMobile.h"
#include "notices/SyncDialog.h"
#include "quests/QuestManager.h"
#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "server/Connection.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "social/Login.h"
#include "social/PellSocApi.h"
#include "social/SocNetworkPanelMobile.h"
#include "social/mail/FacebookPermissionManager.h"
#include "social/networks/FBMNetwork.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <string>

namespace hollyfen {
namespace {

constexpr double mapAtlasLoadDelay = 500; // in milliseconds, after the menu has opened
// Delays before the map or a new player's first level is created, in units of 1/30 s.
constexpr int delayBeforeMap = 5, delayBeforeFirstLevel = 60;

rt::Sprite& scene() { return Root3d::instance->gameContainer(); }
LevelLoadingPanel& loadingPanel() { return LevelLoadingPanel::getInstance(); }
void putOnTop(rt::DisplayObject& object) { scene().add(object.sharedPointer()); }

KontagentApiWrapperMobile& statistics() { return KontagentApiWrapperMobile::instance(); }
void trackFrameRate() { statistics().trackPrf("fps", TimeoutUtil::frameRate); }

// Called when the player goes to the map. If their progress on this device differs from the progress on the server, opens a
// window in which they choose one of the two.
void askWhichProgressToKeep() {
    Connection::passingToMapScreen = false; // the player has arrived at the map, so the window may open from now on
    SyncDialog::checkRewriteFromServer();   // opens the window if there is something to choose
}

// Called when the player leaves a screen or restarts a level. Destroys the dialogs that have not appeared yet, because they
// belong to this screen. Keeps messages that the player must see.
void destroyWaitingDialogs() { GameApi::get().applicationDispatcher().dispatch(GameApi::SCREEN_CLOSED); }

} // namespace

Display& Display::getInstance() {
    static Display display;
    return display;
}

rt::EventDispatcher& Display::GLOBAL_DISPATCHER() { return Dispatchers::gui(); }

Display::Display() : mapZoom_(std::make_unique<MapZoom>()) {
    GLOBAL_DISPATCHER().on(GuiEvent::UPDATE_MAP, this, &Display::updateMapWhenUncovered);
}

void Display::dispEvent(std::string_view type, rt::Value param) {
    const int levelResult = param.integer(BubbleMain::END_GAME_WIN); // only used for the event END_GAME
    GLOBAL_DISPATCHER().dispatch(GuiEvent(std::string(type), std::move(param)));
    if (type == GuiEvent::END_GAME) getInstance().trackEndOfLevel(levelResult);
}

// Called when the game changes to another screen, for example from the menu to the map. Also called when a level is restarted.
// - key: the new screen, for example MAP_SCREEN
// - param: data for the new screen, for example the level to open
void Display::enterScreen(int key, NextScreenData param) {
    Log::n("switchScr:", key);

    // Store which screen is shown from now on.
    previousScreen_ = currentScreen_;
    currentScreen_ = key;
    statistics().screen = key;

    // Remove what the old screen has left behind: delayed calls, the panels for the settings and the login, and dialogs.
    ++screenSwitchCount_; // cancels the calls that were planned with callLater()
    if (Main::settingsPanelInstance) Main::settingsPanelInstance->removeFromParent();
    if (Main::socNetworkPanelInstance) Main::socNetworkPanelInstance->removeFromParent();
    LeaveLevelDialog::hideAnyOpen(); // this dialog asks whether to leave the level
    const bool isRestartedLevel = key == GAME_SCREEN && previousScreen_ == GAME_SCREEN;
    const bool isNewScreen = key != previousScreen_ || isRestartedLevel;
    if (isNewScreen) destroyWaitingDialogs();

    // Open the new screen.
    switch (key) {
    case MENU_SCREEN: return enterMenu();
    case MAP_SCREEN:
        enterMap(param.delayFrames);
        if (param.onScreenOpened) param.onScreenOpened(); // whoever opens the map can pass a function that is called now
        return;
    case GAME_SCREEN: return enterLevel(param);
    case GAME_MINESWEEPER: return enterMinesweeper(param);
    }
}

void Display::callLater(int frames, std::function<void()> step) {
    TimeoutUtil::callAfterFrames(this, frames, [this, previousCount = screenSwitchCount_, step = std::move(step)] {
        const bool hasSwitchedAgain = screenSwitchCount_ != previousCount;
        if (!hasSwitchedAgain) step();
    });
}

// -- menu

// Opens the main menu. Called when the game starts, and when the player leaves the map.
void Display::enterMenu() {
    Log::i("Display::switchScreen: MENU_SCREEN");

    // If a dialog is open, close it.
    if (const Dialog::DialogList queue = Dialog::queue(); !queue.empty() && queue.front()->onScreen()) {
        Log::i("Display::switchScreen: MENU_SCREEN hide dialog");
        queue.front()->hide();
    }

    // The menu does not need the quests. Only remember for the notifications whether there are new or finished quests.
    QuestManager::checkQuestsForLocalPush();
    QuestManager::releaseInstance();

    // Replace the map by the menu.
    SoundManager::playMusic(MSound::MUSIC_LOBBY);
    Root3dAsset::unloadRes_MAP(); // the menu does not need the map's large background pictures
    createMenu();
    hideMap();
    loadingPanel().hide();

    // The player will probably open the map next. Half a second later, load its small pictures in advance, such as the level
    // buttons, so that the map opens faster.
    rt::timers().afterMilliseconds(mapAtlasLoadDelay, this, [] { Root3dAsset::getAtlas(Root3dAsset::ATLAS_MAP); });
}

// Creates the main menu, and shows it in front of the map. Only the dialogs and the loading screen are in front of the menu.
void Display::createMenu() {
    removeMenu();
    menu_ = rt::make<MenuPanel>();

    // If the player comes from another screen, such as the map, they can use the menu immediately. Otherwise, the game is just
    // starting, and the startup screen covers the menu. activateMenuScreenTouch() is called when it has faded out.
    const bool comesFromOtherScreen = previousScreen_ != MENU_SCREEN;
    menu_->setTouchable(comesFromOtherScreen);

    scene().add(menu_);
    scene().add(Dialog::layer());
    putOnTop(loadingPanel());
}

void Display::removeMainScreen() {
    if (const auto menu = std::exchange(menu_, nullptr)) menu->destruct();
    Root3dAsset::unloadRes_MENU();
}

void Display::activateMenuScreenTouch() {
    if (menu_) menu_->setTouchable(true);
}

void Display::initLayers() {
    if (Main::player.level() <= 1) return startFirstLevel();
    switchScreen(MAP_SCREEN, {.delayFrames = delayBeforeMap});
    // checkStartPermission() may open a dialog. Call this function last, because switchScreen() closes all dialogs that are not
    // visible yet.
    FacebookPermissionManager::getInstance().checkStartPermission();
}

// Called when a new player presses "Play" in the menu. Opens level 1 directly, without the map.
void Display::startFirstLevel() {
    // Store in the game's settings that this player has started to play. KEY_COOKIES is the name of the general settings.
    const bool isGuest = PellSocApi::isNO(); // a guest is a player without a login
    const std::string playerId = isGuest ? "no" : PellSocApi::network_user_id();
    SharedManager::setSetting(SharedManager::KEY_COOKIES, playerId + "_firstRunComplete", true);

    isOpeningFirstLevel_ = true; // the map is already hidden, so leaveMapLater() need not hide it

    // The level can show the scores of friends. Forget the old scores, because a different player may have logged in.
    GamePanel::friendScores = {};

    // Cover the menu with the loading screen. Only the dialogs stay in front of it.
    loadingPanel().show();
    putOnTop(loadingPanel());
    scene().add(Dialog::layer());

    // Remember the level for the case that the player loses and tries again.
    LevelInfoDialog::setLevelData(rt::Value::record({{"id", 1}}));

    // Each level costs a life. Take this life, and then open the level, without any boosters ("amulets").
    LevelNavigation::spendLifeForLevel([] {
        rt::Value level = Game::getLevelById(1);
        level.set("id", 1);
        switchScreen(GAME_SCREEN, {.delayFrames = delayBeforeFirstLevel, .level = level, .amulets = rt::Value::record()});
    });
}

// -- map

// Opens the map, and removes the menu or the level that was shown before. `delayFrames`: delay before the map appears, in units
// of 1/30 s.
void Display::enterMap(int delayFrames) {
    Log::i("Display::switchScreen: MAP_SCREEN");

    InAppPurchaseManger::getProducts(); // asks the store for the current prices, if it has not sent them yet

    QuestManager::resetFlagsForLocalPush(); // only the menu uses the flags, and enterMenu() sets them again

    if (previousScreen_ == GAME_SCREEN) trackFrameRate();

    // Show the map, now or after the delay.
    if (delayFrames > 0)
        callLater(delayFrames, [this] { showMap(); });
    else
        showMap();

    // Remove the old screen. The loading screen covers this, so it must be in front of everything else.
    putOnTop(loadingPanel());
    removeMenu();   // does nothing if there is no menu
    hideMainGame(); // removes the level, if there is one

    // Stop the music of the level, and play the music of the map. The menu has the same music, so it is already playing there.
    SoundManager::stopSound(MSound::MUSIC_MAGAHARVESTER);
    SoundManager::stopSound(MSound::MUSIC_GAMEPLAY);
    if (previousScreen_ != MENU_SCREEN) SoundManager::playMusic(MSound::MUSIC_LOBBY);

    askWhichProgressToKeep(); // only if the progress on the server differs from the progress on this device
}

// Opens the map, on which the player chooses a level. Called when the player leaves another screen, such as the menu or a level.
void Display::showMap() {
    Log::add("initMap!!!!!!!!");

    addMapToScene();

    // Load the large picture of the wheel of fortune in advance. Only players with a login can use the wheel.
    if (Login::isPossible()) Root3dAsset::getAtlas(Root3dAsset::WHEEL_BACK);

    // Show the panel with the buttons in front of the map, and the dialogs in front of the panel.
    if (!mapPanel_) mapPanel_ = rt::make<MainPanelMobile>();
    scene().addAt(mapPanel_, 1);
    scene().addAt(Dialog::layer(), 2);

    // The map is ready. Let the player touch it, unless a dialog covers it. Then hide the loading screen.
    if (!Dialog::hasAnyDialog()) unfreezeAll();
    loadingPanel().hide();

    // If the player comes from a level, the picture behind this level may still exist. Remove it.
    if (BubbleFieldMask* const levelBackground = BubbleFieldMask::instance()) levelBackground->disposeWithTiles();

    // If the player comes from another screen, such as the menu, scroll the map to their current level.
    const bool comesFromLevel = previousScreen_ == GAME_SCREEN;
    if (!comesFromLevel) map_->startFromMenu();

    // Tell the player what is new.
    EndGameDialogManager::showUnseenUnlocks(); // for example a new booster, if the player does not know about it yet
    Connection::getSocialMail();               // asks the game server for messages from friends
}

// Shows the map behind everything else. Creates the map if the player enters it for the first time.
void Display::addMapToScene() {
    map_ = &Map::getInstance();
    Map::unlockMap(); // a locked map ignores taps, for example while the player's marker walks to the next level

    // Put the map into the container that the player can zoom with two fingers. Show this container behind everything else.
    mapZoom_->prepare();
    mapZoom_->container()->add(map_->sharedPointer());
    scene().addAt(mapZoom_->container(), 0);

    // When the player enters the map for the first time, create everything on it.
    if (!map_->isInited) map_->init();

    // Create these parts again each time, because hideMap() removes most of them.
    map_->initAvatars();            // the player's marker and the friends' pictures
    map_->onResize(Map::INSTANTLY); // the level buttons and the pictures of the locations, in the middle of the screen
    map_->redrawTextures();         // the clouds, and the rings around the button of the player's level
}

// Called when the player goes from the map to another screen. Removes the map from the screen, but keeps the object for the next
// time.
void Display::hideMap() {
    if (!map_ || !map_->isInited) return; // the player has not opened the map yet

    // Remove the map and its decorations.
    map_->unloadData();
    map_->removeFromParent();
    mapZoom_->container()->removeFromParent();
    MapAnimatorHF::deleteAllAnimation();

    // Destroy the panel with the map's buttons.
    if (const auto panel = std::exchange(mapPanel_, nullptr)) panel->removeAndDispose();

    Root3dAsset::unloadRes_MAP(); // frees the memory of the map's large pictures
}

// Replaces the map by the next screen. After half of the delay, the loading screen covers the map, and the map is removed. At the
// end of the delay, `createScreen` creates the next screen.
void Display::leaveMapLater(int delayFrames, std::function<void()> createScreen) {
    callLater(delayFrames, std::move(createScreen));
    if (isOpeningFirstLevel_)
        isOpeningFirstLevel_ = false; // the first level opens directly from the menu, so the map is already hidden
    else
        callLater(delayFrames / 2, [this] { hideMap(); });
}

// Called when something on the map has changed, for example because the player has reached a new level. Updates the map. If a
// window or the spinner (a rotating wait symbol) covers the map, waits until it has disappeared.
void Display::updateMapWhenUncovered() {
    map_ = &Map::getInstance();
    const bool isCovered = Dialog::hasAnyDialog() || LevelLoadingPanel::isSpinnerShown();
    Log::add("updateMap: not covered by a window:", !isCovered);

    // If the map is covered, call this function again when the cover has disappeared. If this call is already planned, on()
    // changes nothing.
    constexpr const char* coverDisappeared = GuiEvent::UI_ON_HIDE_COMPLETE_DIALOG;
    if (isCovered) {
        GLOBAL_DISPATCHER().on(coverDisappeared, this, &Display::updateMapWhenUncovered);
        return;
    }

    // Update the map.
    Log::add("updateMap: _map.isInited", map_->isInited);
    if (map_->isInited) map_->updateMap();

    // A newly loaded save can contain a won level whose results were never shown. Tell the player what they have unlocked.
    if (map_->isInited && isMap()) EndGameDialogManager::showUnseenUnlocks();

    // The map is up to date, so cancel the planned call.
    GLOBAL_DISPATCHER().off(coverDisappeared, this, &Display::updateMapWhenUncovered);
}

// -- mini-game

// Opens the minesweeper mini-game. Called by switchScreen() when the player has started this game on the map.
void Display::enterMinesweeper(const NextScreenData& param) {
    Log::i("Display::switchScreen: GAME_MINESWEEPER");
    putOnTop(loadingPanel()); // covers the change of screens

    // The caller of switchScreen() passes the function that creates the mini-game.
    const auto createMinesweeper = [callback = param.onScreenOpened] {
        if (callback) callback();
    };

    // Replace the map by the mini-game, after the delay or immediately.
    if (param.delayFrames > 0) return leaveMapLater(param.delayFrames, createMinesweeper);
    hideMap();
    createMinesweeper();
}

// -- functions for all screens

void Display::freezeAll() {
    Log::add("[Display] freezeAll :: screen", getInstance().currentScreen_);
    Map::freezeMap();
    MainPanelMobile::freeze();
}

// Lets the player touch the game again. Called when nothing covers the game any more, for example when a dialog has closed.
void Display::unfreezeAll() {
    // After a win, the results dialog opens on the map after a short time. Until then, the player must not touch the map. So
    // disable touches instead of enabling them.
    const bool mustWaitForResults = isMap() && EndGameDialogManager::hasPendingResultsDialog();
    if (mustWaitForResults) return freezeAll();

    Display& display = getInstance();
    Log::add("[Display] unfreezeAll :: screen", display.currentScreen_);

    // Enable touches on the map and its panel. These two functions do nothing while another screen is shown.
    Map::unfreezeMap();
    MainPanelMobile::unfreeze();

    // If a level is open, enable touches on the level and its panel.
    if (display.gamePanel_) display.gamePanel_->setTouchable(true);
    if (display.game) display.game->setTouchable(true);
}

void Display::updateSocNetworkPanelState() {
    std::shared_ptr<SocNetworkPanelMobile> panel;
    if (menu_)
        panel = menu_->socNetworkPanel;
    else if (mapPanel_)
        panel = mapPanel_->socNetworkPanel;
    if (panel) panel->updateBtnsFrames();
}

void Display::resize() {
    if (isMap() && map_ && map_->isInited) map_->onResize();
    if (!isMenu() && mapPanel_) mapPanel_->onResize();
    if (isGame()) layOutLevel();
    if (menu_) menu_->onResize();
}

// Called when a level has ended. Reports the result to the statistics services. `result` is one of the constants
// BubbleMain::END_GAME_...
void Display::trackEndOfLevel(int result) const {
    // Find the number of the level.
    const auto gameState = game ? game->gameState : nullptr;
    const int level = gameState ? gameState->level : Main::player.level();
    const std::string number = std::to_string(level);

    // The player has given up ("levelexit") or has lost.
    if (result == BubbleMain::END_GAME_SURRENDER) return statistics().trackEvent("levelexit/" + number);
    if (result != BubbleMain::END_GAME_WIN) return statistics().trackEvent("levellose/" + number);

    // The player has won. Also report the number of the next level.
    AttributionTrackerData::track(AttributionTrackerData::levelUp);
    statistics().trackEvent("levelwin/" + number);
    statistics().trackEvent("LEVEL_UP", level + 1);
    FBMNetwork::AppEvent_EVENT_NAME_ACHIEVED_LEVEL(level + 1);
}

} // namespace hollyfen
