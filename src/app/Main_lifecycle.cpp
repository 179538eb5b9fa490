#include "app/Main.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "analytics/notifications/CorvidCoreMobile.h"
#include "app/Display.h"
#include "app/HollyfenLauncherMobile.h"
#include "base/BodyEvent.h"
#include "base/Dim.h"
#include "base/DimensionManager.h"
#include "base/GuiEvent.h"
#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleMain.h"
#include "map/MainPanel.h"
#include "map/Map.h"
#include "notices/StartDialogManagerMobile.h"
#include "runtime/anim/Clock.h"
#include "runtime/app/App.h"
#include "runtime/data/Guard.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "shop/PurchaseProofPopUp.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "social/PellSocApi.h"
#include "social/StuckManager.h"
#include "toolkit/Root3d.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/windows/Dialog.h"
#include "tutorial/HelperHF.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {
namespace {

constexpr const char* ACTIVATED_KEY = "activated"; // this setting is "1" while the game is in the foreground

// Returns the current level if it is visible and has a time limit, else null.
BubbleMain* visibleTimedLevel() {
    BubbleMain* const level = Display::isGame() ? Display::getInstance().game.get() : nullptr;
    return level && level->isVisible() && level->gameState && level->gameState->type == Game::ON_TIME ? level : nullptr;
}

void planNotifications() {
    // Update the number of lives first, because one notification depends on this number. During a level and the mini-game, the
    // number is not updated regularly.
    Map::updateLivesFromSave();
    CorvidCoreMobile::instance().cancelAFKLocalPushes();
    CorvidCoreMobile::instance().initAFKLocalPushes();
}

// Returns the scale at which the map and the levels are drawn: the size of an interface unit in pixels.
double scaleOfMapAndLevels() {
    constexpr double mapWidth = Map::mapSize.width * Map::locationHeight / Map::mapSize.height; // in interface units
    // A portrait screen is always SOC_W units wide. A landscape screen is as wide as the map.
    return Dim::pixelWidth / (Dim::isPortrait() ? Dim::SOC_W : mapWidth);
}

// Returns the scale at which dialogs and panels are drawn: the size of a layout unit in pixels.
double scaleOfDialogs() {
    // A layout must fit completely on the screen. The constants MOB_GUI_WIDTH and MOB_GUI_HEIGHT are for landscape layouts, so
    // swap them for portrait layouts.
    const int layoutWidth = Dim::isPortrait() ? Dim::MOB_GUI_HEIGHT : Dim::MOB_GUI_WIDTH;
    const int layoutHeight = Dim::isPortrait() ? Dim::MOB_GUI_WIDTH : Dim::MOB_GUI_HEIGHT;
    return std::min(double(Dim::pixelWidth) / layoutWidth, double(Dim::pixelHeight) / layoutHeight);
}

// Returns the size that an object must have to fill the screen when it is drawn at this scale.
rt::Rect screenSizeAtScale(double scale) { return {0, 0, Dim::pixelWidth / scale, Dim::pixelHeight / scale}; }

} // namespace

// Returns true if the last run has crashed. While the game is in the foreground, the stored setting "activated" is "1". When the
// game goes to the background or ends normally, the setting becomes "0".
bool Main::checkActivatedFlagInSO() {
    const bool isFirstCall = !hasLastRunCrashed_.has_value();
    if (isFirstCall) { // later, the setting describes the current run
        const std::string activated = SharedManager::getSetting(SharedManager::KEY_COOKIES, ACTIVATED_KEY).text("0");
        hasLastRunCrashed_ = activated == "1";
    }
    return *hasLastRunCrashed_;
}

// Stores whether the game is in the foreground. Writes this setting to the disk immediately, because the game may be killed at
// any time.
void Main::storeForegroundState(bool isInForeground) {
    checkActivatedFlagInSO(); // reads the state in which the last run ended, before this function overwrites it
    SharedManager::setSetting(SharedManager::KEY_COOKIES, ACTIVATED_KEY, isInForeground ? "1" : "0");
    SharedManager::flushData();
}

// Called when the game has left the foreground. If the game is still loading, it continues in the background. When it has loaded,
// HollyfenLauncherMobile dispatches the event again.
void Main::onDeactivate() {
    storeForegroundState(false);
    const bool isLoading = HollyfenLauncherMobile::isLoading();
    Log::add("[Main] onDeactivate :: Start ==============> isLoading =", isLoading);
    if (isLoading)
        rt::app().keepScreenOn(true); // so that the device does not go to sleep before the game has loaded
    else
        goToBackground();
    Log::add("[Main] onDeactivate :: End");
    Log::writeBufferToFile();
}

// Called when the player leaves the game, for example by switching to another program. Pauses the game and saves the progress.
void Main::goToBackground() {
    DEACTIVATED = true; // until the player returns

    // Remember the time. When the player returns, they get the lives that have refilled in the meantime.
    timeDeactivate_ = rt::gameMilliseconds();
    if (MainPanel::instance) MainPanel::instance->stopRecoveryLifeTimer(); // counts down to the next life

    // If the player is in a level with a time limit, pause this level. This is not necessary while the purchase dialog is open,
    // because this dialog has already stopped the time.
    BubbleMain* const timedLevel = visibleTimedLevel(); // null: there is no such level
    const bool isCountdownStopped = PurchaseProofPopUp::isOpen();
    if (timedLevel && !isCountdownStopped) timedLevel->setPaused(true);

    // Plan the notifications that remind the player of the game, for example when all lives have refilled.
    planNotifications();

    // Stop everything that must not run in the background.
    NetworkChecker::getInstance().deactivateHandler(); // reports changes of the connection later
    rt::app().stopEngine();                            // stops the animations and the drawing
    SoundManager::setPaused(true);
    Display::isZoom = false; // leaving the game also ends a zoom with two fingers

    // Write the player's progress to the disk.
    Connection::GLOBAL_DISPATCHER().dispatch(BodyEvent(BodyEvent::SAVE_PROGRESS));
}

void Main::onActivate() {
    const bool hasLastRunCrashed = checkActivatedFlagInSO();
    storeForegroundState(true);
    Log::add("[Main] onActivate :: Start, the last run ended in the foreground:", hasLastRunCrashed);
    if (!HollyfenLauncherMobile::isLoading()) {
        // Use two separate blocks, because the display engine must restart even if returnToForeground() fails. Otherwise, the
        // screen would stay black.
        try {
            returnToForeground();
        } catch (const std::exception& failure) {
            Log::e("[Main] onActivate :: ERROR TRY #1:", failure);
        }
        try {
            restartEngine();
        } catch (const std::exception& failure) {
            Log::e("[Main] onActivate :: ERROR TRY #2:", failure);
        }
    }
    Log::add("[Main] onActivate :: End");
}

void Main::returnToForeground() {
    CorvidCoreMobile::instance().cancelAFKLocalPushes();
    NetworkChecker::getInstance().activateHandler();
    const bool wasInBackground = timeDeactivate_ > 0; // false if the game has just started
    const std::int64_t secondsAway = wasInBackground ? std::llround(rt::gameMilliseconds() - timeDeactivate_) / 1000 : 0;
    timeDeactivate_ = 0;
    updateLives(secondsAway);
    Display::dispEvent(GuiEvent::UI_UPDATE_USER); // otherwise, the old number of lives would stay visible for a second
    DEACTIVATED = false;
    KontagentApiWrapperMobile::instance().trackPrf("fps", TimeoutUtil::frameRate);
}

// Called when the player returns to the game. A lost life refills after 25 minutes, even while the game is in the background.
// Updates the player's lives and the time until the next life. `secondsAway`: how long the game was in the background.
void Main::updateLives(std::int64_t secondsAway) {
    // Update the time until the next life. For example, 5 minutes were left, and the player was away for 10 minutes. Then a life
    // has refilled 5 minutes ago, and the next life comes in 20 minutes.
    std::int64_t secondsToNextLife = player.timeLeftForNewLife() - secondsAway;
    const bool hasNewLives = secondsToNextLife < 0;
    while (secondsToNextLife < 0) secondsToNextLife += User::DEFAULT_LIFE_REFILL_TIME;
    player.setTimeLeftForNewLife(int(secondsToNextLife));
    if (!hasNewLives) return;

    // Update the number of lives. This function adds the refilled lives to the save (the player's stored progress), and then
    // copies the number of lives from the save to `player.life`.
    Map::updateLivesFromSave();

    // Upload the save of a guest. This is not necessary for a player with an account, because the game server counts their lives
    // itself.
    const bool isGuest = PellSocApi::isNO();
    if (isGuest && NetworkChecker::isOnline()) Connection::sendSaveToMobServer();
}

void Main::restartEngine() {
    rt::app().startEngine();
    ParticleManager::isPaused = false;
    SoundManager::setPaused(false);
    if (Display::isMenu()) {
        Log::add("onActivate second startMainMenuWindows");
        StartDialogManagerMobile::startMainMenuWindows();
    }
    // Ask the servers for everything that may have changed in the meantime. Send these requests one after the other, not all at
    // once.
    rt::clock().afterSeconds(0, this, [] { InAppPurchaseManger::restoreTransactions(); });
    rt::clock().afterSeconds(1, this, [] { Connection::getSocialMail(); });
    rt::clock().afterSeconds(2, this, [] { Connection::getStock(); });
    rt::clock().afterSeconds(4, this, [] {
        if (MobileNetworkingManager::isInitialized) MobileNetworkingManager::checkMoneyBack();
    });
    rt::clock().afterSeconds(5, this, [] { StuckManager::instance().updateStuckList(); });
}

// Ends the game. rt::App::close() dispatches DEACTIVATE, so onDeactivate() saves the progress first.
void Main::close() {
    rt::runGuarded("exit", planNotifications);
    rt::app().close();
}

// Adapts the whole game to the size of the screen.
void Main::onResize() {
    Log::add("[Main] onResize :: Start", Dim::orientation, Dim::pixelWidth, "x", Dim::pixelHeight);
    const double scale = scaleOfMapAndLevels(), dialogScale = scaleOfDialogs();
    Dim::screen = screenSizeAtScale(scale);        // for the map and the levels
    Dim::guiRect = screenSizeAtScale(dialogScale); // for dialogs and panels
    Dim::guiScale = dialogScale / scale;           // because dialogs are inside Root3d, which already has the other scale
    constexpr double rounding = 1e-6;              // without this, rounding errors would turn a width of 760 into 759
    Dim::W_S = int(Dim::screen.width + rounding);
    Dim::H_S = int(Dim::screen.height + rounding);
    Log::add("[Main] onResize :: Dim.W x Dim.H :", Dim::pixelWidth, "x", Dim::pixelHeight);

    // The measurements are complete. Now adapt everything that is visible.
    Root3d::instance->setScale(scale);
    Root3d::instance->gameContainer().setRotation(0); // the game is upright, because the device turns the whole screen
    Display::getInstance().resize();
    Dialog::resizeLayer();
    dispatch(RESIZE_RECALCULATION_COMPLETE);
    HelperHF::onResize(); // comes last, because the tutorial highlights objects that have just moved
    Log::add("[Main] onResize :: End");
}

} // namespace hollyfen
