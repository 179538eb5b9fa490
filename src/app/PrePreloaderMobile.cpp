#include "app/PrePreloaderMobile.h"

#include "app/GameShell.h"
#include "app/HelpFunctions.h"
#include "app/HollyfenLauncherMobile.h"
#include "base/VersionGame.h"
#include "base/log/Log.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Guard.h"
#include "runtime/display/Stage.h"
#include "toolkit/containers/Container.h"

#include <algorithm>
#include <numbers>

namespace hollyfen {
namespace {

constexpr double logoTime = 1500;                                   // milliseconds
constexpr double logWriteInterval = 1000;                           // milliseconds
constexpr double wheelRotationPerStep = 8 * std::numbers::pi / 180; // radians
constexpr double relativeLogoWidth = 0.9;                           // 1: as wide as the short side of the screen
constexpr rt::Color backgroundColor = 0xfff0c4;

} // namespace

void PrePreloaderMobile::onCreated() {
    GameShell::install();
    rt::setErrorHandler([](const std::string& where, const std::string& what) {
        HelpFunctions::globalErrorHandler({.message = what, .name = where});
    });
    // Write the log to its file every second, so that a crash loses at most the last second of the log.
    rt::timers().everyMilliseconds(logWriteInterval, rt::permanentOwner(), Log::writeBufferToFile);
    on(ADDED_TO_STAGE, this, &PrePreloaderMobile::init);
}

void PrePreloaderMobile::init() {
    off(ADDED_TO_STAGE, this, &PrePreloaderMobile::init);
    Log::add("[PrePreloaderMobile] Version ::", VersionGame::getVersionWithBuild(), VersionGame::getVersion(),
             VersionGame::appVersionString());
    Log::add("| CONFIG :: debug: false, android: true, amazon: false, int: true, emulator: false, release: true");
    rt::stage().setBackgroundColor(backgroundColor);
    preloaderLogo_ = add(rt::make<Container>(UIParser::acquireRecord("LoaderLogo")));
    progressView_ = add(rt::make<Container>(UIParser::acquireRecord("PrePreloaderViewMobile")));
    progressWheel_ = progressView_->findChild("progressWheel");
    on(FRAME, this, &PrePreloaderMobile::onEnterFrame);
    onEnterFrame();
    rt::timers().afterMilliseconds(logoTime, this, [this] { startLauncher(); });
}

void PrePreloaderMobile::onEnterFrame() {
    const double width = rt::stage().pixelWidth(), height = rt::stage().pixelHeight();
    const rt::Rect logo = preloaderLogo_->localBounds();
    const double scale = std::min(width, height) / logo.width * relativeLogoWidth;
    preloaderLogo_->setScale(scale);
    preloaderLogo_->setPosition(width / 2 - logo.centre().x * scale, height / 2 - logo.centre().y * scale);
    if (!progressWheel_) return;
    progressWheel_->setScale(scale);
    progressWheel_->setPosition(width / 2, height / 1.2);
    progressWheel_->setRotation(progressWheel_->rotation() + wheelRotationPerStep);
}

void PrePreloaderMobile::startLauncher() {
    off(FRAME, this, &PrePreloaderMobile::onEnterFrame);
    const auto launcher = rt::make<HollyfenLauncherMobile>();
    preloaderLogo_->destruct();
    progressView_->destruct();
    rt::stage().overlay().add(launcher);
    removeAndDispose();
}

} // namespace hollyfen
