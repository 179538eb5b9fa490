#include "HollyfenLauncher.h"

#include "Dim.h"
#include "DimensionManager.h"
#include "Main.h"
#include "PreloaderMobInt.h"
#include "Root3d.h"
#include "Root3dAsset.h"
#include "display/Stage.h"
#include "utils/Log.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr int largestScreenshot = 2048; // pixels a side

} // namespace

void HollyfenLauncher::created() { on(ADDED_TO_STAGE, this, &HollyfenLauncher::init); }

void HollyfenLauncher::init() {
    off(ADDED_TO_STAGE, this, &HollyfenLauncher::init);
    DimensionManager::init();
    Root3dAsset::postfixDir = Dim::HD ? "HD" : "SD";
    initPreloader();
}

void HollyfenLauncher::initPreloader() {
    _preloader = add(rt::make<PreloaderMobInt>());
    DimensionManager::dispatcher().on(DimensionManager::RESIZE, this, &HollyfenLauncher::layOut);
    layOut();
    setPercents(0);
    on(FRAME, this, &HollyfenLauncher::onEnterFrame);
    initRenderer();
}

void HollyfenLauncher::initRenderer() {
    rt::stage().content().add(rt::make<Root3d>());
    startGame();
}

void HollyfenLauncher::layOut() {
    if (_preloader) _preloader->layOut();
}

void HollyfenLauncher::onEnterFrame() {
    if (_percents < maxPercents) setPercents(_percents + 1);
}

void HollyfenLauncher::setPercents(double percents) {
    _percents = std::min(100.0, percents);
    _preloader->setPercents(int(_percents));
    _preloader->setProgress(std::max(1, int(_percents)));
}

void HollyfenLauncher::raiseTarget(int by) { maxPercents = std::min(100, maxPercents + by); }

void HollyfenLauncher::loadingFinish() {
    off(FRAME, this, &HollyfenLauncher::onEnterFrame);
    fadeToGame();
}

void HollyfenLauncher::fadeToGame() {
    if (Dim::W <= largestScreenshot && Dim::H <= largestScreenshot) {
        _game->fadeInFromScreen(rt::stage().snapshot(this));
    } else {
        Log::add("[getScreenshot] Texture is too big", Dim::W, Dim::H);
        _game->fadeInFromScreen(rt::Bitmap(1, 1));
    }
    DimensionManager::dispatcher().off(DimensionManager::RESIZE, this);
    _preloader->destruct();
    _preloader = nullptr;
    removeChildren(true);
}

} // namespace hollyfen
