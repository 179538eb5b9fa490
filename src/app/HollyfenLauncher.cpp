#include "app/HollyfenLauncher.h"

#include "app/Main.h"
#include "app/PreloaderMobInt.h"
#include "base/Dim.h"
#include "base/DimensionManager.h"
#include "base/log/Log.h"
#include "runtime/display/Stage.h"
#include "toolkit/Root3d.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr int maxScreenshotSize = 2048; // pixels per side

} // namespace

void HollyfenLauncher::onCreated() { on(ADDED_TO_STAGE, this, &HollyfenLauncher::init); }

void HollyfenLauncher::init() {
    off(ADDED_TO_STAGE, this, &HollyfenLauncher::init);
    DimensionManager::init();
    initPreloader();
}

void HollyfenLauncher::initPreloader() {
    preloader_ = add(rt::make<PreloaderMobInt>());
    DimensionManager::dispatcher().on(DimensionManager::RESIZE, this, &HollyfenLauncher::layOut);
    layOut();
    setProgress(0);
    on(FRAME, this, &HollyfenLauncher::onEnterFrame);
    initRenderer();
}

void HollyfenLauncher::initRenderer() {
    rt::stage().content().add(rt::make<Root3d>());
    startGame();
}

void HollyfenLauncher::layOut() {
    if (preloader_) preloader_->layOut();
}

void HollyfenLauncher::onEnterFrame() {
    // In each game step, move the progress bar half of the remaining way to `maxPercents`.
    if (percents_ < maxPercents) setProgress(percents_ + std::max(1, int(maxPercents - percents_) / 2));
}

void HollyfenLauncher::setProgress(double percents) {
    percents_ = std::min(100.0, percents);
    preloader_->setProgressText(int(percents_));
    preloader_->setProgress(std::max(1, int(percents_)));
}

void HollyfenLauncher::advanceProgressBar(int percents) { maxPercents = std::min(100, maxPercents + percents); }

void HollyfenLauncher::loadingFinish() {
    off(FRAME, this, &HollyfenLauncher::onEnterFrame);
    fadeToGame();
}

// Replaces the startup screen with a screenshot of it, which then fades out.
void HollyfenLauncher::fadeToGame() {
    const bool canTakeScreenshot = Dim::pixelWidth <= maxScreenshotSize && Dim::pixelHeight <= maxScreenshotSize;
    if (canTakeScreenshot) {
        game_->fadeInFromScreen(rt::stage().snapshot(this));
    } else {
        Log::add("[getScreenshot] Texture is too big", Dim::pixelWidth, Dim::pixelHeight);
        game_->fadeInFromScreen(rt::Bitmap(1, 1)); // without a visible fade; enables the menu's touches as usual
    }
    DimensionManager::dispatcher().off(DimensionManager::RESIZE, this);
    preloader_->destruct();
    preloader_ = nullptr;
    disposeChildren();
}

} // namespace hollyfen
