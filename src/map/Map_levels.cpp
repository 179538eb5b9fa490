#include "map/Map.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "app/Display.h"
#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/Userlevels.h"
#include "level/Game.h"
#include "level/dialogs/NoMoreLivesDialog.h"
#include "map/MainPanelMobile.h"
#include "map/MapLevel.h"
#include "map/MapMarker.h"
#include "minesweeper/dialogs/MinerDialog.h"
#include "notices/StartWindowsManager.h"
#include "server/Connection.h"
#include "server/PlayerSave.h"
#include "server/UnreportedWin.h"
#include "shop/wheel/WheelDialog.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

// This file handles taps on the level buttons. A tap requests the level's data from the server, and the response opens the
// level's window.
namespace hollyfen {
namespace {

constexpr double touchedLevelShineSeconds = 0.4;
constexpr double windowCheckInterval = 100; // milliseconds
// The next level's window opens when this many checks in a row have found no open window. With fewer checks, this window could
// open in the short pause between two other windows.
constexpr int checksBeforeLevelStart = 7;

// Loads the level's background while the player waits for the server's response.
void preloadBackground(int level) {
    const int location = Map::locationContaining(level);
    const bool isLoaded = Root3dAsset::mapBlurIndex == location;
    if (isLoaded) return;
    Root3dAsset::unloadRes_BLUR();
    Root3dAsset::mapBlurIndex = location;
    Root3dAsset::getAtlas(Root3dAsset::TEXTURE_MAP_ + std::to_string(location) + "_blur"); // loads the atlas
}

bool isPlayerBusy() {
    const bool isTutorialShown = HelperHF::onScreen;
    return isTutorialShown || WheelDialog::isOnScreen() || MinerDialog::isOpenOrOpening();
}

} // namespace

// -- the buttons

// Lets the map react to touches on a level's button. Called with `isListening` = true when the button is near the screen, and
// otherwise with false.
void Map::setButtonReactsToTaps(MapLevel& button, bool isListening) {
    if (isListening) {
        button.on(MapLevel::TRIGGERED, this, &Map::onLevelTapped); // a tap opens the level
        button.on(TOUCH, this, &Map::onLevelTouch);                // shows a beam of light
    } else {
        button.off(MapLevel::TRIGGERED, this);
        button.off(TOUCH, this);
    }
}

// Called when the player taps a level's button on the map. Opens the level's window.
void Map::onLevelTapped(rt::Event& event) {
    // Ignore the tap if the player is scrolling the map, or if another screen is already opening.
    if (isDragged()) return;
    if (!Display::isMap())
        return Log::add("[Map] onLevelTriggeredHandler :: RETURN, Display.getInstance().screen != Display.MAP_SCREEN");

    // Remember which level the player has selected, and open its window.
    const auto& button = static_cast<MapLevel&>(*event.currentTarget);
    Main::player.setCurrentLevel(button.numberLevel());
    showLevelInfo(button.name());

    SoundManager::playSound(MSound::CLICK);
    playerMarker_->postponeHopping(); // the player's marker only hops while the player does nothing
}

// Called when the player touches a level's button on the map, moves the finger or lifts it. During the touch, a beam of light
// shines on the button.
void Map::onLevelTouch(rt::TouchEvent& event) {
    auto& button = static_cast<MapLevel&>(*event.currentTarget);
    const bool canOpenLevel = !isMapLocked_ && !isDragged() && button.enabled;
    const bool isTouched = event.began() || event.moved();
    if (canOpenLevel && isTouched)
        showTouchedLevelShine(button);
    else
        fadeTouchedLevelShine(button);
}

void Map::showTouchedLevelShine(MapLevel& button) {
    if (!touchedLevelShine_) touchedLevelShine_ = createShine();
    const bool canShine = button.shineContainer && button.shineContainer->childCount() == 0; // one beam of light is enough
    if (!canShine) return;
    isShineFadingOut_ = false;
    button.showShine(touchedLevelShine_, touchedLevelShineSeconds);
}

// Called when the player does not touch the level's button any more. Fades out the beam of light on the button, and then removes
// the beam.
void Map::fadeTouchedLevelShine(const MapLevel& button) {
    const bool isShineOnButton =
        touchedLevelShine_ && button.shineContainer && touchedLevelShine_->parent() == button.shineContainer.get();
    if (!isShineOnButton || isShineFadingOut_) return;

    // If the player touches another button before the end, showTouchedLevelShine() moves the beam there and cancels the fading.
    isShineFadingOut_ = true;
    animationClock().removeTweens(touchedLevelShine_.get()); // the beam may still be fading in
    animationClock().tween(touchedLevelShine_.get(), touchedLevelShineSeconds).fadeTo(0).onComplete(this, [this] {
        isShineFadingOut_ = false;
        animationClock().remove(*touchedLevelShine_); // stops the animation of the beam
        touchedLevelShine_->removeFromParent();
    });
}

// -- requesting a level's data

// Opens the window in which the player can start a level. Called for example when the player taps the level's button on the map.
// `force`: true to open the window even if the map is locked
void Map::showLevelInfo(const std::string& level, bool force) {
    // The map is locked for example while the player's marker walks to the next level.
    if ((isMapLocked_ && !force) || !Display::isMap()) return;

    // The next level must not open automatically in addition to this level.
    getInstance().cancelAutomaticLevelOpening();

    // A player without lives cannot play. Offer lives instead.
    if (Main::player.life < 1) return NoMoreLivesDialog::getInstance().showAndStart(level, NoMoreLivesDialog::MAP_LEVEL);

    // Do nothing if a level's window or the shop is already open or opening. Otherwise, set the flag for this level's window.
    if (IS_LEVEL_INFO_SHOWN || MainPanelMobile::isShowingPopup) return;
    IS_LEVEL_INFO_SHOWN = true;

    // Show a spinner until the window opens, and load the level's background in the meantime.
    LevelLoadingPanel::getInstance().showWithoutCook(LevelLoadingPanel::SpinnerTimeout::None);
    preloadBackground(rt::Value(level).integer());

    // Request the friends' results on this level. The server's response opens the window.
    Connection::loadLevelTopResults(level);

    // Report to the statistics which level the player has opened.
    KontagentApiWrapperMobile::instance().trackEvent("levelopen/" + level);
}

void Map::startLevelInfo(const std::string& level) {
    LevelLoadingPanel::getInstance().show();
    Connection::loadLevelTopResults(level);
}

// Called when the player's marker has walked to the next level. Opens this level's window, so that the player need not tap the
// level.
void Map::startCurrentLevel() {
    // An earlier call may still be waiting until all windows have closed. Cancel it.
    cancelAutomaticLevelOpening();

    // Do not open the level if an offer is shown or about to appear.
    const bool isOfferShown = StartWindowsManager::instance().isPopupActive();
    if (isOfferShown) return;

    // The marker has just walked, so let it stand still for some seconds.
    playerMarker_->postponeHopping();

    // Do not open the level during the tutorial, the wheel of fortune or the mini-game.
    if (isPlayerBusy()) return;

    // If a window covers the map, wait until it has closed.
    if (isCoveredByWindow())
        startLevelWhenWindowsAreClosed();
    else
        openPlayersLevel();
}

void Map::openPlayersLevel() {
    const int level = Main::player.level();
    const bool isAlreadyWon = Userlevels::getLevelById(level).exists(); // possible only for the last level of the map
    if (!isAlreadyWon) showLevelInfo(std::to_string(level));
}

bool Map::isCoveredByWindow() const {
    const bool isWindowOpen = isFrozenByWindow_ || Dialog::isAnyOpenOrQueued() || MainPanel::isShowingPopup;
    // The loading screen must be checked too, because the window that was closed last may have started a level.
    return isWindowOpen || LevelLoadingPanel::shownWithoutCook || LevelLoadingPanel::onScreen;
}

void Map::startLevelWhenWindowsAreClosed() {
    const auto check = [this, checksWithoutWindow = 0]() mutable {
        checksWithoutWindow = isCoveredByWindow() ? 0 : checksWithoutWindow + 1;
        if (checksWithoutWindow == checksBeforeLevelStart) startCurrentLevel();
    };
    rt::timers().everyMilliseconds(windowCheckInterval, &levelOpeningTimerOwner_.emplace(), check);
}

// Updates the player's number of lives and the time until the next life. Reads them from the save, which contains the player's
// progress.
void Map::updateLivesFromSave() {
    const rt::Value save = Connection::load(), user = save["user"]; // load() also adds the lives that have refilled

    // Each level costs a life, but the player gets this life back for a win. If the game has not reported the win to the server
    // yet, the life is missing in the save. So add it here.
    const bool hasUnreportedWin = save.has(UnreportedWin::KEY_IN_SAVE);
    const int lives = user["life"].integer() + (hasUnreportedWin ? 1 : 0);

    // With endless lives, the player always has the maximum number of lives.
    const int maxLives = user["max_life"].integer();
    const bool areEndless = PlayerSave::hasEndlessLives(save["user_boosters"]);
    Main::player.life = areEndless ? maxLives : std::min(maxLives, lives);

    // If a life is missing, update the time until the next life.
    const int secondsToNextLife = user["my_time"].integer(); // 0: no life is missing
    if (secondsToNextLife > 0) Main::player.setTimeLeftForNewLife(secondsToNextLife);
}

} // namespace hollyfen
