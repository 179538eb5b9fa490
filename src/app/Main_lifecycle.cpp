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

constexpr const char* FOREGROUND_STATE_KEY = "activated"; // this setting is "1" while the game is in the foreground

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

// Returns true if the last run of the game has crashed. The stored setting "activated" is "1" while the game is in the
// foreground. It becomes "0" when the game goes to the background or ends normally. So if it is still "1" at the next start, the
// game has crashed.
bool Main::checkActivatedFlagInSO() {
    // Read the setting only once, because the current run soon overwrites it. Later calls return the same result.
    const bool isFirstCall = !hasLastRunCrashed_.has_value();
    if (isFirstCall) {
        const std::string activated = SharedManager::getSetting(SharedManager::KEY_COOKIES, FOREGROUND_STATE_KEY).text("0");
        hasLastRunCrashed_ = activated == "1";
    }
    return *hasLastRunCrashed_;
}

// Stores whether the game is in the foreground. Writes this setting to the disk immediately, because the game may be killed at
// any time.
void Main::storeForegroundState(bool isInForeground) {
    checkActivatedFlagInSO(); // reads the state in which the last run ended, before this function overwrites it
    SharedManager::setSetting(SharedManager::KEY_COOKIES, FOREGROUND_STATE_KEY, isInForeground ? "1" : "0");
    SharedManager::flushData();
}

// Called when the player leaves the game, for example by switching to another program. Pauses the game and saves the progress.
void Main::onDeactivate() {
    storeForegroundState(false); // if the system ends the game now, this is not a crash

    // If the game is still loading, it continues in the background. When it has loaded, HollyfenLauncherMobile calls this
    // function again through the event DEACTIVATE.
    const bool isLoading = HollyfenLauncherMobile::isLoading();
    Log::add("[Main] onDeactivate :: Start ==============> isLoading =", isLoading);
    if (isLoading)
        rt::app().keepScreenOn(true); // so that the device does not go to sleep before the game has loaded
    else
        goToBackground(); // pauses the game and saves the progress

    // Write the log to the disk now, because the system may close the game at any time.
    Log::add("[Main] onDeactivate :: End");
    Log::writeBufferToFile();
}

// Called when the player leaves the game, for example by switching to another program. Pauses the game and saves the progress.
void Main::goToBackground() {
    DEACTIVATED = true; // until the player returns

    // Remember the time. When the player returns, they get the lives that have refilled in the meantime.
    timeDeactivate_ = rt::gameMilliseconds();
    if (MainPanel::instance) MainPanel::instance->stopRecoveryLifeTimer(); // this timer counts down to the next life

    // If the player is in a level with a time limit, stop the time. This also opens a dialog, which the player sees when they
    // return.
    BubbleMain* const timedLevel = visibleTimedLevel();         // null: there is no such level
    const bool isAlreadyStopped = PurchaseProofPopUp::isOpen(); // the time stands still while the player is buying something
    if (timedLevel && !isAlreadyStopped) timedLevel->setPaused(true);

    // Plan the notifications that remind the player of the game, for example when all lives have refilled.
    planNotifications();

    // Stop everything that must not run in the background.
    NetworkChecker::getInstance().deactivateHandler(); // does not report changes of the connection until the player returns
    rt::app().stopEngine();                            // stops the animations and the drawing
    SoundManager::setPaused(true);
    Display::isZoom = false; // leaving the game also ends a zoom with two fingers

    // Write the player's progress to the disk.
    Connection::GLOBAL_DISPATCHER().dispatch(BodyEvent(BodyEvent::SAVE_PROGRESS));
}

// Called when the player returns to the game, and once while the game starts.
void Main::onActivate() {
    // Remember that the game is in the foreground. If it crashes, the next run can detect this.
    storeForegroundState(true);
    Log::add("[Main] onActivate :: Start, the last run ended in the foreground:", hasLastRunCrashed_.value_or(false));

    // Continue the game. This is not necessary while the game is loading, because loading does not stop in the background.
    if (!HollyfenLauncherMobile::isLoading()) {
        // Use two separate blocks, because the display engine must restart even if returnToForeground() fails. Otherwise, the
        // screen would stay black.
        try {
            returnToForeground(); // updates the player's lives
        } catch (const std::exception& failure) {
            Log::e("[Main] onActivate :: ERROR TRY #1:", failure);
        }
        try {
            restartEngine(); // starts the drawing and the sound again
        } catch (const std::exception& failure) {
            Log::e("[Main] onActivate :: ERROR TRY #2:", failure);
        }
    }
    Log::add("[Main] onActivate :: End");
}

// Called when the player returns to the game. Updates everything that has changed while the game was in the background, above all
// the player's lives.
void Main::returnToForeground() {
    // Cancel the notifications that remind the player of the game, because the player is back.
    CorvidCoreMobile::instance().cancelAFKLocalPushes();

    // Report changes of the internet connection again.
    NetworkChecker::getInstance().activateHandler();

    // Give the player the lives that have refilled in the meantime.
    const bool wasInBackground = timeDeactivate_ > 0; // false if the game has just started
    const std::int64_t secondsAway = wasInBackground ? std::llround(rt::gameMilliseconds() - timeDeactivate_) / 1000 : 0;
    timeDeactivate_ = 0;
    updateLives(secondsAway);
    Display::dispEvent(GuiEvent::UI_UPDATE_USER); // shows the new number of lives immediately

    // From now on, the rest of the game knows that it is in the foreground.
    DEACTIVATED = false;

    // Send the frame rate to the statistics.
    KontagentApiWrapperMobile::instance().trackPrf("fps", TimeoutUtil::frameRate);
}

// Called when the player returns to the game. A lost life refills after 25 minutes, even while the game is in the background.
// Updates the player's lives and the time until the next life. `secondsAway`: how long the game was in the background.
void Main::updateLives(std::int64_t secondsAway) {
    // Update the countdown to the next life. A life takes 25 minutes. For example, if 5 minutes were left and the player was away
    // for 10 minutes, the next life comes in 5 - 10 + 25 = 20 minutes.
    std::int64_t secondsToNextLife = player.timeLeftForNewLife() - secondsAway;
    const bool hasCountdownEnded = secondsToNextLife < 0;
    while (secondsToNextLife < 0) secondsToNextLife += User::DEFAULT_LIFE_REFILL_TIME;
    player.setTimeLeftForNewLife(int(secondsToNextLife));
    if (!hasCountdownEnded) return;

    // Give the player the lives that have refilled.
    Map::updateLivesFromSave();

    // Upload the save of a guest, who is a player without an account. For all others, the game server counts the lives itself.
    const bool isGuest = PellSocApi::isNO();
    if (isGuest && NetworkChecker::isOnline()) Connection::sendSaveToMobServer();
}

// Called when the player returns to the game. Starts the animations, the drawing and the sound again, which were stopped in the
// background.
void Main::restartEngine() {
    rt::app().startEngine(); // starts the animations and the drawing
    ParticleManager::isPaused = false;
    SoundManager::setPaused(false);

    // In the main menu, tell the player if the game must be updated. Only the first call shows this window.
    if (Display::isMenu()) {
        Log::add("onActivate second startMainMenuWindows");
        StartDialogManagerMobile::startMainMenuWindows();
    }

    // Ask the servers for everything that may have changed in the meantime. Send these requests one after the other, not all at
    // once.
    rt::clock().afterSeconds(0, this, [] { InAppPurchaseManger::restoreTransactions(); }); // unfinished purchases
    rt::clock().afterSeconds(1, this, [] { Connection::getSocialMail(); });                // mail from friends
    rt::clock().afterSeconds(2, this, [] { Connection::getStock(); });                     // sales in the shop
    // Ask whether the player gets gold back.
    rt::clock().afterSeconds(4, this, [] {
        if (MobileNetworkingManager::isInitialized) MobileNetworkingManager::checkMoneyBack();
    });
    // Ask which friends are stuck on a level and need help.
    rt::clock().afterSeconds(5, this, [] { StuckManager::instance().updateStuckList(); });
}

// Ends the game. rt::App::close() dispatches DEACTIVATE, so onDeactivate() saves the progress first.
void Main::close() {
    rt::runGuarded("exit", planNotifications);
    rt::app().close();
}

// Called when the size of the screen has changed, for example because the player has rotated the device. Adapts the whole game to
// the new size.
void Main::onResize() {
    Log::add("[Main] onResize :: Start", Dim::orientation, Dim::pixelWidth, "x", Dim::pixelHeight);

    // The whole game is inside a container that is drawn at this scale. Calculate how large the screen is inside the container.
    // For example, at scale 2, a screen of 1520 pixels has the width 760.
    const double scale = scaleOfMapAndLevels();
    Dim::screen = screenSizeAtScale(scale);

    // W_S and H_S are the same width and height, rounded down to whole numbers.
    constexpr double rounding = 1e-6; // without this, rounding errors would turn a width of 760 into 759
    Dim::W_S = int(Dim::screen.width + rounding);
    Dim::H_S = int(Dim::screen.height + rounding);

    // The dialogs are also inside this container, but are drawn at a scale of their own. `guiScale` is the additional scale that
    // they need. Also calculate how large the screen is for the dialogs.
    const double dialogScale = scaleOfDialogs();
    Dim::guiScale = dialogScale / scale;
    Dim::guiRect = screenSizeAtScale(dialogScale);

    Log::add("[Main] onResize :: Dim.W x Dim.H :", Dim::pixelWidth, "x", Dim::pixelHeight);

    // The measurements are complete. Now adapt everything that is visible.
    Root3d::instance->setScale(scale);                // the container
    Root3d::instance->gameContainer().setRotation(0); // the game is upright, because the device turns the whole screen
    Display::getInstance().resize();
    Dialog::resizeLayer();
    dispatch(RESIZE_RECALCULATION_COMPLETE);
    HelperHF::onResize(); // comes last, because the tutorial highlights objects that have just moved
    Log::add("[Main] onResize :: End");
}

} // namespace hollyfen
