#include "PrePreloaderMobile.h"

#include "HollyfenLauncherMobile.h"
#include "anim/Timers.h"
#include "data/Guard.h"
#include "display/Stage.h"
#include "ui/containers/Container.h"
#include "utils/HelpFunctions.h"
#include "utils/Log.h"
#include "version/VersionGame.h"

#include <algorithm>
#include <numbers>

namespace hollyfen {
namespace {

constexpr double logoTime = 1500; // milliseconds
constexpr double turn = 8 * std::numbers::pi / 180; // of the wheel, a frame
constexpr double logoShare = 0.9; // of the screen's short side
constexpr rt::Color backdrop = 0xfff0c4;

} // namespace

void PrePreloaderMobile::created() {
    rt::setErrorHandler([](const std::string& where, const std::string& what) { HelpFunctions::globalErrorHandler({.message = what, .name = where}); });
    on(ADDED_TO_STAGE, this, &PrePreloaderMobile::init);
}

void PrePreloaderMobile::init() {
    off(ADDED_TO_STAGE, this, &PrePreloaderMobile::init);
    Log::add("[PrePreloaderMobile] Version ::", VersionGame::getVersionWithBuild(), VersionGame::getVersion(), VersionGame::appVersionString());
    Log::add("| CONFIG :: debug: false, android: true, amazon: false, int: true, emulator: false, release: true");
    rt::stage().setColor(backdrop);
    _preloaderLogo = add(rt::make<Container>(UIParser::parse("LoaderLogo")));
    _progressView = add(rt::make<Container>(UIParser::parse("PrePreloaderViewMobile")));
    _progressWheel = _progressView->child("progressWheel");
    on(FRAME, this, &PrePreloaderMobile::onEnterFrame);
    onEnterFrame();
    rt::timers().after(logoTime, this, [this] { startLauncher(); });
}

void PrePreloaderMobile::onEnterFrame() {
    const double width = rt::stage().pixelWidth(), height = rt::stage().pixelHeight();
    const rt::Rect logo = _preloaderLogo->localBounds();
    const double scale = std::min(width, height) / logo.width * logoShare;
    _preloaderLogo->setScale(scale);
    _preloaderLogo->setPosition(width / 2 - logo.centre().x * scale, height / 2 - logo.centre().y * scale);
    if (!_progressWheel) return;
    _progressWheel->setScale(scale);
    _progressWheel->setPosition(width / 2, height / 1.2);
    _progressWheel->setRotation(_progressWheel->rotation() + turn);
}

void PrePreloaderMobile::startLauncher() {
    off(FRAME, this, &PrePreloaderMobile::onEnterFrame);
    const auto launcher = rt::make<HollyfenLauncherMobile>();
    _preloaderLogo->destruct();
    _progressView->destruct();
    rt::stage().above().add(launcher);
    removeFromParent(true);
}

} // namespace hollyfen
