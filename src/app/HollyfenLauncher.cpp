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
    if (progressPercent_ < maxPercents) setProgress(progressPercent_ + std::max(1, int(maxPercents - progressPercent_) / 2));
}

void HollyfenLauncher::setProgress(double percents) {
    progressPercent_ = std::min(100.0, percents);
    preloader_->setProgressText(int(progressPercent_));
    preloader_->setProgress(std::max(1, int(progressPercent_)));
}

void HollyfenLauncher::advanceProgressBar(int percents) { maxPercents = std::min(100, maxPercents + percents); }

void HollyfenLauncher::loadingFinish() {
    off(FRAME, this, &HollyfenLauncher::onEnterFrame);
    fadeToGame();
}

// Called when the game has loaded. The menu is already open behind the startup screen. Lets the startup screen fade out.
void HollyfenLauncher::fadeToGame() {
    // Take a screenshot of the startup screen. fadeInFromScreen() shows this picture in front of the menu and lets it fade out.
    // Then it lets the player tap the menu.
    const bool canTakeScreenshot = Dim::pixelWidth <= maxScreenshotSize && Dim::pixelHeight <= maxScreenshotSize;
    if (canTakeScreenshot) {
        game_->fadeInFromScreen(rt::stage().snapshot(this));
    } else {
        // The screen is too large for a screenshot. Use a tiny picture instead, because fadeInFromScreen() must still be called:
        // without it, the player could not tap the menu.
        Log::add("[getScreenshot] Texture is too big", Dim::pixelWidth, Dim::pixelHeight);
        game_->fadeInFromScreen(rt::Bitmap(1, 1));
    }

    // The picture has replaced the startup screen, so destroy the startup screen.
    DimensionManager::dispatcher().off(DimensionManager::RESIZE, this);
    preloader_->destruct();
    preloader_ = nullptr;
    disposeChildren();
}

} // namespace hollyfen
