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
#include "server/SaveRecord.h"
#include "server/UnreportedWin.h"
#include "shop/wheel/WheelDialog.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

// This file handles taps on the level buttons. A tap requests the level's data from the server, and the response opens the
// level's window.
namespace hollyfen {
namespace {

constexpr double touchShineSeconds = 0.4;
constexpr double windowCheckInterval = 100; // milliseconds
// The next level's window opens when this many checks in a row have found no open window. With fewer checks, this window could
// open in the short pause between two other windows.
constexpr int requiredChecksWithoutWindow = 7;

// Loads the level's background while the player waits for the server's response.
void preloadBackground(int level) {
    const int location = Map::locationOf(level);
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

void Map::setListeningTo(MapLevel& button, bool isListening) {
    if (isListening) {
        button.on(MapLevel::TRIGGERED, this, &Map::onLevelTriggeredHandler);
        button.on(TOUCH, this, &Map::onLevelTouch);
    } else {
        button.off(MapLevel::TRIGGERED, this);
        button.off(TOUCH, this);
    }
}

void Map::onLevelTriggeredHandler(rt::Event& event) {
    if (isDragged()) return;
    if (!Display::isMap())
        return Log::add("[Map] onLevelTriggeredHandler :: RETURN, Display.getInstance().screen != Display.MAP_SCREEN");
    const auto& button = static_cast<MapLevel&>(*event.currentTarget);
    Main::player.setCurrentLevel(button.numberLevel());
    showLevelInfo(button.name());
    SoundManager::playSound(MSound::CLICK);
    marker_->postponeHopping();
}

// Called when the player touches a level's button on the map, moves the finger or lifts it. During the touch, a beam of light
// shines on the button.
void Map::onLevelTouch(rt::TouchEvent& event) {
    auto& button = static_cast<MapLevel&>(*event.currentTarget);
    const bool canOpenLevel = !locked_ && !isDragged() && button.enabled;
    const bool isTouched = event.began() || event.moved();
    if (canOpenLevel && isTouched)
        showTouchShine(button);
    else
        fadeTouchShine(button);
}

void Map::showTouchShine(MapLevel& button) {
    if (!touchShine_) touchShine_ = createShine();
    const bool canShine = button.shineHolder && button.shineHolder->childCount() == 0; // one beam of light is enough
    if (!canShine) return;
    isTouchShineFading_ = false;
    button.showShine(touchShine_, touchShineSeconds);
}

// Fades out the beam of light, and then takes it off the button. If the player touches another button before that,
// showTouchShine() moves the same beam there and ends the fading.
void Map::fadeTouchShine(const MapLevel& button) {
    const bool isShineOnButton = touchShine_ && button.shineHolder && touchShine_->parent() == button.shineHolder.get();
    if (!isShineOnButton || isTouchShineFading_) return;
    isTouchShineFading_ = true;
    animationClock().removeTweens(touchShine_.get()); // the beam may still be fading in
    animationClock().tween(touchShine_.get(), touchShineSeconds).fadeTo(0).onComplete([this] {
        isTouchShineFading_ = false;
        animationClock().remove(*touchShine_); // stops the animation of the beam
        touchShine_->removeFromParent();
    });
}

// -- requesting a level's data

void Map::showLevelInfo(const std::string& level, bool force) {
    if ((locked_ && !force) || !Display::isMap()) return;
    getInstance().cancelAutomaticLevelOpening(); // otherwise, the next level could open in addition to this level
    if (Main::player.life < 1) return NoMoreLivesDialog::getInstance().showAndStart(level, NoMoreLivesDialog::MAP_LEVEL);
    if (IS_LEVEL_INFO_SHOWN || MainPanelMobile::isShowingPopup) return;
    IS_LEVEL_INFO_SHOWN = true;
    LevelLoadingPanel::getInstance().showWithoutCook(
        LevelLoadingPanel::SpinnerTimeout::None); // shows a spinner until the level's window opens
    preloadBackground(rt::Value(level).integer());
    Connection::loadLevelTopResults(level); // the response opens the level's window
    KontagentApiWrapperMobile::instance().trackEvent("levelopen/" + level);
}

void Map::startLevelInfo(const std::string& level) {
    LevelLoadingPanel::getInstance().show();
    Connection::loadLevelTopResults(level);
}

// Opens the level to which the player's marker has walked. If a window covers the map, opens the level when the window has
// closed. If the game shows an offer or the player is busy, does nothing: the player can still tap the level later.
void Map::startCurrentLevel() {
    cancelAutomaticLevelOpening(); // an earlier call may still be waiting until all windows have closed
    const bool isOfferShown = StartWindowsManager::instance().isPopupActive(); // also true if an offer is about to appear
    if (isOfferShown) return;
    marker_->postponeHopping(); // the marker has just walked, so let it stand still for some seconds
    if (isPlayerBusy()) return;
    if (isCovered())
        startLevelWhenWindowsAreClosed();
    else
        openPlayersLevel();
}

void Map::openPlayersLevel() {
    const int level = Main::player.level();
    const bool isAlreadyWon = Userlevels::getLevelById(level).exists(); // possible only for the last level of the map
    if (!isAlreadyWon) showLevelInfo(std::to_string(level));
}

bool Map::isCovered() const {
    const bool isWindowOpen = frozen_ || Dialog::isAnyOpenOrQueued() || MainPanel::isShowingPopup;
    // The loading screen must be checked too, because the window that was closed last may have started a level.
    return isWindowOpen || LevelLoadingPanel::shownWithoutCook || LevelLoadingPanel::onScreen;
}

void Map::startLevelWhenWindowsAreClosed() {
    const auto check = [this, checksWithoutWindow = 0]() mutable {
        checksWithoutWindow = isCovered() ? 0 : checksWithoutWindow + 1;
        if (checksWithoutWindow == requiredChecksWithoutWindow) startCurrentLevel();
    };
    rt::timers().everyMilliseconds(windowCheckInterval, &levelOpeningOwner_.emplace(), check);
}

void Map::updateLivesFromSave() {
    const rt::Value save = Connection::load(), user = save["user"];
    // Each level costs a life, which the player gets back for a win. The save contains this life only after the game has reported
    // the win to the server.
    const bool hasUnreportedWin = save.has(UnreportedWin::RECORD_KEY);
    const int lives = user["life"].integer() + (hasUnreportedWin ? 1 : 0);
    const int maxLives = user["max_life"].integer();
    // With endless lives, the player has the maximum number of lives, even if no life was left when the endless lives began.
    const bool areEndless = SaveRecord::hasEndlessLives(save["user_boosters"]);
    Main::player.life = areEndless ? maxLives : std::min(maxLives, lives);
    const int secondsToNextLife = user["my_time"].integer();
    if (secondsToNextLife > 0) Main::player.setTimeLeftForNewLife(secondsToNextLife);
}

} // namespace hollyfen
