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

#include <string>

// This file contains the functions of Display that open and close levels.
namespace hollyfen {
namespace {

// Delays after a level has been created, in units of 1/30 s.
constexpr int framesUntilLoadingPanelHides = 15, framesUntilLevelShows = 30;
constexpr double slideSeconds = 0.3, secondsUntilLevelSlides = 0.4, secondsUntilPanelSlides = 0.8;

// Does not show the progress of the asset update, because the loading screen of a level has no progress bar.
struct HiddenProgressView : LoadingProgressView {
    void setStatusText(const std::string&) override {}
    void setProgressText(int) override {}
    void setProgress(int frame) override { progress_ = frame; }
    int progress() const override { return progress_; }

private:
    int progress_ = 1;
};

// Loads the large texture atlases before the level starts, so that the level does not stutter. Returns false if an atlas is
// missing.
bool loadAtlases() {
    bool whole = true;
    for (const char* atlas : {Root3dAsset::ATLAS_CRYSTALS_MAIN, Root3dAsset::ATLAS_SUPER_EFFECTS, Root3dAsset::ATLAS_ICONS,
                              Root3dAsset::ATLAS_PARTICLES})
        whole &= Root3dAsset::getAtlas(atlas) != nullptr;
    return whole;
}

rt::Sprite& scene() { return Root3d::instance->gameContainer(); }
KontagentApiWrapperMobile& statistics() { return KontagentApiWrapperMobile::instance(); }

} // namespace

void Display::startLoadingLevel() {
    scene().add(LevelLoadingPanel::getInstance().sharedPointer());
    scene().add(Dialog::layer());
}

void Display::enterGame(const ScreenParam& param) {
    Log::i("Display::switchScreen: GAME_SCREEN");
    if (UpdateDialogMobile::hasInstance()) {
        Log::e("Display::switchScreen: GAME_SCREEN hide dialog force");
        UpdateDialogMobile::hideForced();
    }
    statistics().trackPrf("fps", TimeoutUtil::frameRate);
    statistics().screen = LOADING_LEVEL;
    InAppPurchaseManger::getProducts();
    scene().add(LevelLoadingPanel::getInstance().sharedPointer());
    removeMainScreen(); // the first level starts directly from the menu, so the menu may still be visible

    Log::add("_param.timeout", param.delayFrames);
    if (param.delayFrames) {
        callLater(param.delayFrames, [this, param] { loadGame(param); });
        if (!std::exchange(isOpeningFirstLevel_, false)) callLater(param.delayFrames / 2, [this] { hideMap(); });
    } else {
        loadGame(param);
        hideMap();
    }
    for (const char* music : {MSound::MUSIC_LOBBY, MSound::MUSIC_WIN, MSound::MUSIC_LOSE, MSound::MUSIC_LOSE_TO_BOSS})
        SoundManager::stopSound(music);
}

// Creates the level. If an atlas is missing, updates the assets first.
void Display::loadGame(const ScreenParam& param) {
    if (loadAtlases()) return initGame(param);
    static HiddenProgressView picture;
    // If the player has left an earlier level before its assets were ready, the listener for that level still exists. Remove it.
    AssetsLoader::dispatcher().off(AssetsLoader::ASSETS_LOADER_COMPLETE, this);
    AssetsLoader::dispatcher().on(AssetsLoader::ASSETS_LOADER_COMPLETE, this, [this, param, number = switchCount_] {
        loadAtlases();
        if (number == switchCount_) initGame(param);
        AssetsLoader::dispatcher().off(AssetsLoader::ASSETS_LOADER_COMPLETE, this);
    });
    AssetsLoader::startUpdate(picture);
}

void Display::initGame(const ScreenParam& param) {
    const int number = param.level["id"].integer();
    Log::add("initGame!!!!!!!! Level", number);
    statistics().trackEvent("levelstart/" + std::to_string(number), Main::player.life);
    OrvoStatWrapper::trackMissionStarted(number);
    SoundManager::playMusic(MSound::MUSIC_GAMEPLAY);
    Root3dAsset::loadGameBitmapFont();

    game = rt::make<BubbleMain>(
        rt::Value::record({{"level", param.level}, {"amulets", param.amulets}, {"timeout", param.delayFrames}}));
    if (game->gameState->getSpawnManager()) Root3dAsset::getAtlas(Root3dAsset::ATLAS_BUG);
    gamePanel_ = rt::make<GamePanel>();
    scene().add(gamePanel_);
    scene().add(game);
    scene().add(gamePanel_->topLayer);
    scene().add(Dialog::layer());
    gamePanel_->reorgonizeSettings();

    layOutLevel();
    game->setY(game->y() - 1.5 * game->height());
    gamePanel_->setX(gamePanel_->x() - 1.5 * gamePanel_->width());
    scene().add(LevelLoadingPanel::getInstance().sharedPointer());
    callLater(framesUntilLoadingPanelHides, [] { LevelLoadingPanel::getInstance().hide(); });
    callLater(framesUntilLevelShows, [this] { showGame(); });
    PellStatistics::trackFirstLevels(number, 0);
}

void Display::showGame() {
    Log::add("!!!!showGame");
    statistics().screen = GAME_SCREEN;
    game->canShowHelperNow = false;
    game->init();
    HelperHF::initBoostersHelper();
    rt::clock().tween(game.get(), slideSeconds).delay(secondsUntilLevelSlides).moveYTo(levelFinalY_);
    rt::clock().tween(gamePanel_.get(), slideSeconds).delay(secondsUntilPanelSlides).moveXTo(0).onComplete([this] {
        callLater(2, [this] { onGameShown(); });
    });
}

void Display::onGameShown() {
    game->canShowHelperNow = true;
    game->showGameTypeMessage();
    game->canEscapeGame = true;
}

void Display::hideMainGame() {
    if (const auto panel = std::exchange(gamePanel_, nullptr)) {
        panel->removeFromParent(true);
        if (const auto top = panel->topLayer) {
            // Do not destroy the settings panel, because the next screen shows this panel again.
            if (Main::settingsPanelInstance && Main::settingsPanelInstance->isInside(*top))
                Main::settingsPanelInstance->removeFromParent();
            top->removeFromParent(true);
        }
    }
    if (const auto level = std::exchange(game, nullptr)) level->removeFromParent(true);
    Root3dAsset::unloadRes_GAME();
}

void Display::layOutLevel() {
    Log::i("onResize + game + gamePanel");
    // Lay out the panel first, because the position of the field depends on the score display in this panel.
    if (gamePanel_) gamePanel_->onResize();
    const rt::SpritePtr frame = BubbleFieldMask::returnFieldImage();
    if (game && game->gameState && frame) {
        Log::add("Dim.fitScale", Dim::fitScale);
        const rt::DisplayObject* score = gamePanel_ ? gamePanel_->panelPoints.get() : nullptr;
        const LevelLayout place = LevelLayout::of(
            {Dim::isPortrait(), Dim::pixelWidth, Dim::pixelHeight, Dim::W_S, Dim::H_S, Dim::fitScale, Root3d::instance->scaleX()},
            {game->gameState->empty_row, game->gameState->empty_col, frame->width(), frame->height(),
             score ? (Dim::isPortrait() ? score->y() : score->x()) : 0});
        rt::clock().removeTweens(game.get());
        game->setScale(place.scale);
        game->setPosition(place.x, place.y);
        Log::add("[onResize] game.xy", place.x, place.y);
        if (gamePanel_) gamePanel_->setScale(place.panelScale);
        additionalScaleMob = place.scale;
        levelFinalY_ = place.y;
        game->bgFieldMask->setPosition(0, 0);
        game->redrawBubbleFieldMask();
    }
    if (gamePanel_) gamePanel_->setPosition(0, 0);
}

} // namespace hollyfen
