#include "app/Display.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "analytics/OrvoStatWrapper.h"
#include "analytics/PellStatistics.h"
#include "app/Main.h"
#include "assets/AssetsLoader.h"
#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "base/TimeoutUtil.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleMain.h"
#include "level/LevelLayout.h"
#include "level/field/BubbleFieldMask.h"
#include "level/hud/GamePanel.h"
#include "map/SettingsPanelMobile.h"
#include "notices/UpdateDialogMobile.h"
#include "runtime/anim/Clock.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

#include <functional>
#include <string>

// This file contains the functions of Display that open and close levels.
namespace hollyfen {
namespace {

// Delays after a level has been created, in units of 1/30 s.
constexpr int framesUntilLoadingPanelHides = 15, framesUntilLevelShows = 30;
constexpr int framesUntilLevelStarts = 2; // delay after the level has slid in, in units of 1/30 s
constexpr double slideSeconds = 0.3, secondsUntilLevelSlides = 0.4, secondsUntilPanelSlides = 0.8;

// Does not show the progress of the asset update, because the loading screen of a level has no progress bar.
struct NullProgressView : LoadingProgressView {
    void setStatusText(const std::string&) override {}
    void setProgressText(int) override {}
    void setProgress(int) override {}
};

// Called before a level starts. Loads the atlases that the level needs, so that the level does not stutter. An atlas is a large
// picture that contains many small pictures. Returns false if an atlas is missing.
bool loadAtlases() {
    bool areComplete = true;
    for (const char* name : {Root3dAsset::ATLAS_CRYSTALS_MAIN, Root3dAsset::ATLAS_SUPER_EFFECTS, Root3dAsset::ATLAS_ICONS,
                             Root3dAsset::ATLAS_PARTICLES}) {
        const bool isMissing = Root3dAsset::getAtlas(name) == nullptr;
        if (isMissing) areComplete = false;
    }
    return areComplete;
}

// Called if a level cannot start because an atlas is missing. Downloads the missing assets (the game's pictures), and then calls
// `onUpdated`.
void updateAssets(const std::function<void()>& onUpdated) {
    static NullProgressView progressView;
    static rt::CallbackOwner listener;

    // If an earlier update has not finished, do not wait for it any more.
    const auto stopListening = [] { AssetsLoader::dispatcher().off(AssetsLoader::ASSETS_LOADER_COMPLETE, &listener); };
    stopListening();

    // When the new update has finished, call `onUpdated` once.
    AssetsLoader::dispatcher().on(AssetsLoader::ASSETS_LOADER_COMPLETE, &listener, [stopListening, onUpdated] {
        const std::function<void()> callback = onUpdated; // a copy, because stopListening() removes this lambda
        stopListening();
        callback();
    });

    AssetsLoader::startUpdate(progressView);
}

// Describes the screen for LevelLayout, which calculates where a level appears, and how large. The game measures a level in
// interface units instead of pixels. In portrait format, each screen is 760 interface units wide. The comments show the values
// for a phone with 1080 x 1920 pixels.
LevelLayout::Screen measureScreen() {
    return {.hasPortraitFormat = Dim::isPortrait(),                // true
            .widthInPixels = Dim::pixelWidth,                      // 1080
            .heightInPixels = Dim::pixelHeight,                    // 1920
            .widthInInterfaceUnits = Dim::W_S,                     // 760
            .heightInInterfaceUnits = Dim::H_S,                    // 1351
            .fitScale = Dim::fitScale,                             // 1.19: aspect ratio 16:9, divided by the design's 3:2
            .pixelsPerInterfaceUnit = Root3d::instance->scaleX()}; // 1.42: 1080 pixels / 760 units
}

// Measures the level, so that LevelLayout can calculate where to show it on the screen, and how large.
// - frame: the tiles behind the cells
// - panel: the panel around the field, which shows the score; may be null
LevelLayout::Level measureLevel(const BubbleMain& game, const rt::Sprite& frame, const GamePanel* panel) {
    LevelLayout::Level level{};

    // Some rows and columns at the edges of the field are empty. LevelLayout moves the field, so that the visible cells are in
    // the middle of the screen. To do so, it needs the difference between opposite edges. For example, if 3 rows are empty at the
    // top and 1 row is empty at the bottom, the difference is 2.
    level.emptyRowsTopMinusBottom = game.gameState->empty_row;    // top minus bottom
    level.emptyColumnsLeftMinusRight = game.gameState->empty_col; // left minus right

    // The size of the field.
    level.fieldWidth = frame.width();
    level.fieldHeight = frame.height();

    // The field must not cover the score panel. This panel is above the field on a portrait screen, so its y is needed. On a
    // landscape screen, it is to the left of the field, so its x is needed.
    const rt::DisplayObject* const scorePanel = panel ? panel->panelPoints.get() : nullptr;
    if (scorePanel) level.scorePanelXOrY = Dim::isPortrait() ? scorePanel->y() : scorePanel->x();
    return level;
}

rt::Sprite& scene() { return Root3d::instance->gameContainer(); }
KontagentApiWrapperMobile& statistics() { return KontagentApiWrapperMobile::instance(); }

} // namespace

// Called when the player has pressed the start button of a level. Despite its name, this function does not load the level. It
// only moves the loading screen in front of the map, and the dialogs in front of the loading screen.
void Display::startLoadingLevel() {
    // add() moves an object to the front, even if the object was already added before.
    scene().add(LevelLoadingPanel::getInstance().sharedPointer());
    scene().add(Dialog::layer());
}

// Called by switchScreen() when the player starts a level. Replaces the menu or the map by the level.
void Display::enterLevel(const NextScreenData& param) {
    Log::i("Display::switchScreen: GAME_SCREEN");
    if (UpdateDialogMobile::hasInstance()) UpdateDialogMobile::hideForced();

    // Report the frame rate of the old screen. Until the level is shown, the statistics use the screen number LOADING_LEVEL.
    statistics().trackPrf("fps", TimeoutUtil::frameRate);
    statistics().screen = LOADING_LEVEL;
    InAppPurchaseManger::getProducts(); // asks the store for the current prices, if it has not sent them yet

    // Put the loading screen in front of everything. Behind it, replace the menu or the map by the level.
    scene().add(LevelLoadingPanel::getInstance().sharedPointer());
    removeMenu();
    replaceMapByLevel(param);

    // Stop the music of the other screens. createLevel() plays the music of the level.
    for (const char* music : {MSound::MUSIC_LOBBY, MSound::MUSIC_WIN, MSound::MUSIC_LOSE, MSound::MUSIC_LOSE_TO_BOSS})
        SoundManager::stopSound(music);
}

// Removes the map and opens the level, now or after the delay in `param`.
void Display::replaceMapByLevel(const NextScreenData& param) {
    Log::add("_param.timeout", param.delayFrames);
    if (param.delayFrames > 0) return leaveMapLater(param.delayFrames, [this, param] { loadLevel(param); });
    loadLevel(param);
    hideMap();
}

// Called when the player starts a level. Loads the level's pictures, and then creates the level.
void Display::loadLevel(const NextScreenData& param) {
    const bool areAtlasesLoaded = loadAtlases();
    if (areAtlasesLoaded) return createLevel(param);

    // Some pictures are missing, so download them first. In the meantime, the player may go to another screen. Then do not create
    // the level, but load the pictures anyway, because the next level needs them.
    updateAssets([this, param, previousCount = screenSwitchCount_] {
        loadAtlases();
        const bool hasPlayerLeft = screenSwitchCount_ != previousCount;
        if (!hasPlayerLeft) createLevel(param);
    });
}

// Called when the level's pictures are loaded. Creates the level behind the loading screen. One second later, showLevel() lets
// the level slide in.
void Display::createLevel(const NextScreenData& param) {
    // Report the start of the level to the statistics services.
    const int number = param.level["id"].integer();
    Log::add("initGame!!!!!!!! Level", number);
    statistics().trackEvent("levelstart/" + std::to_string(number), Main::player.life);
    OrvoStatWrapper::trackMissionStarted(number);

    SoundManager::playMusic(MSound::MUSIC_GAMEPLAY);
    Root3dAsset::loadGameBitmapFont();

    // Create the level with its field. The level does not use the value "timeout".
    game = rt::make<BubbleMain>(
        rt::Value::record({{"level", param.level}, {"amulets", param.amulets}, {"timeout", param.delayFrames}}));

    // If bugs can appear in this level, load their pictures now, so that the level does not stutter later.
    const bool hasBugs = game->gameState->getSpawnManager() != nullptr;
    if (hasBugs) Root3dAsset::getAtlas(Root3dAsset::ATLAS_BUG);

    // Create the panel around the field. This must come after the level, because the panel shows the level's data.
    gamePanel_ = rt::make<GamePanel>();

    // Add the parts of the screen from back to front.
    scene().add(gamePanel_);
    scene().add(game);
    scene().add(gamePanel_->topLayer);
    scene().add(Dialog::layer());
    gamePanel_->reorgonizeSettings(); // moves the settings button in front of the level

    // Calculate the final positions of the level and the panel. Then move both out of the screen, so that showLevel() can slide
    // them in.
    layOutLevel();
    game->setY(game->y() - 1.5 * game->height());
    gamePanel_->setX(gamePanel_->x() - 1.5 * gamePanel_->width());

    // Keep the loading screen in front of everything. Hide it after half a second, and show the level after one second.
    scene().add(LevelLoadingPanel::getInstance().sharedPointer());
    callLater(framesUntilLoadingPanelHides, [] { LevelLoadingPanel::getInstance().hide(); });
    callLater(framesUntilLevelShows, [this] { showLevel(); });

    // Report the start of the level to another statistics service, but only for the first ten levels.
    constexpr int started = 0; // when the player has won the level, 1 is reported
    PellStatistics::trackFirstLevels(number, started);
}

// Called one second after a new level was created. The level and its panel are still outside the screen. Lets them slide in.
void Display::showLevel() {
    Log::add("!!!!showGame");
    statistics().screen = GAME_SCREEN;

    // Prepare the level.
    game->canShowHelperNow = false; // the tutorial must wait until the level has slid in
    game->init();                   // for example, sets the number of moves
    HelperHF::initBoostersHelper(); // finds out which boosters the tutorial still has to explain

    // First the level slides in from above, then the panel from the left. After that, onLevelShown() lets the player begin.
    rt::clock().tween(game.get(), slideSeconds).delay(secondsUntilLevelSlides).moveYTo(levelFinalY_);
    rt::clock().tween(gamePanel_.get(), slideSeconds).delay(secondsUntilPanelSlides).moveXTo(0).onComplete([this] {
        callLater(framesUntilLevelStarts, [this] { onLevelShown(); });
    });
}

void Display::onLevelShown() {
    game->canShowHelperNow = true;
    game->showGameTypeMessage();
    game->canEscapeGame = true;
}

// Called when the player leaves or restarts a level. Destroys the level and the panel around its field, if a level is open.
void Display::hideMainGame() {
    // Destroy the panel. Its top layer is a separate object in front of the level, so destroy it too.
    if (const auto panel = std::exchange(gamePanel_, nullptr)) {
        panel->removeAndDispose();
        if (const auto topLayer = panel->topLayer) {
            // Do not destroy the settings panel, because the next screen shows this panel again.
            if (Main::settingsPanelInstance && Main::settingsPanelInstance->isInside(*topLayer))
                Main::settingsPanelInstance->removeFromParent();
            topLayer->removeAndDispose();
        }
    }

    // Destroy the level, and free the memory of its pictures.
    if (const auto level = std::exchange(game, nullptr)) level->removeAndDispose();
    Root3dAsset::unloadRes_GAME();
}

void Display::layOutLevel() {
    Log::i("onResize + game + gamePanel");
    // Lay out the panel first, because the position of the field depends on the score display in this panel.
    if (gamePanel_) gamePanel_->onResize();
    fitLevelToScreen();
    if (gamePanel_) gamePanel_->setPosition(0, 0);
}

// Called when a level opens, and when the size of the screen has changed. Adapts the level's position and size to the screen. The
// field must fit between the score panel and the boosters.
void Display::fitLevelToScreen() {
    const rt::SpritePtr frame = BubbleFieldMask::returnFieldImage(); // the tiles of the field, which are a part of the level
    const bool isLevelCreated = game && game->gameState && frame;
    if (!isLevelCreated) return;

    // Calculate the new position and size.
    Log::add("Dim.fitScale", Dim::fitScale);
    const LevelLayout layout = LevelLayout::of(measureScreen(), measureLevel(*game, *frame, gamePanel_.get()));

    // Apply them to the level and the panel around the field.
    rt::clock().removeTweens(game.get()); // the level may still be sliding in
    game->setScale(layout.fieldScale);
    game->setPosition(layout.x, layout.y);
    Log::add("[onResize] game.xy", layout.x, layout.y);
    if (gamePanel_) gamePanel_->setScale(layout.panelScale);

    // Store two values for other functions.
    additionalScaleMob = layout.fieldScale; // the tutorial needs this scale when it points at cells
    levelFinalY_ = layout.y;                // at its start, the level slides in from above and stops at this height

    // The background behind the level always fills the whole screen. If the size of the screen has changed, draw it again.
    game->redrawBubbleFieldMask();
}

} // namespace hollyfen
