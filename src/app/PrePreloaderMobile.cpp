#include "app/PrePreloaderMobile.h"

#include "app/GameApiProvider.h"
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

// Called at the very beginning of the program. Prepares the handling of errors and the log. When this object is on the stage,
// init() shows the logo.
void PrePreloaderMobile::onCreated() {
    // Connect the basic parts of the game, such as the windows, with the rest of the game.
    GameApiProvider::registerGameApi();

    // Log all errors that no other code handles.
    rt::setErrorHandler([](const std::string& where, const std::string& what) {
        HelpFunctions::globalErrorHandler({.message = what, .failedTask = where});
    });

    // Write the log to its file every second, so that a crash loses at most the last second of the log.
    rt::timers().everyMilliseconds(logWriteInterval, rt::permanentCallbackOwner(), Log::writeBufferToFile);

    on(ADDED_TO_STAGE, this, &PrePreloaderMobile::init);
}

// Called when this object was added to the stage. Shows the game's logo and a spinning wheel for 1.5 seconds. Then starts the
// launcher, which loads the game.
void PrePreloaderMobile::init() {
    off(ADDED_TO_STAGE, this, &PrePreloaderMobile::init); // call this function only once

    // Write the version and the build settings to the log. They help people who read the log, and no code uses these lines. The
    // build settings never change, so their text is fixed.
    Log::add("[PrePreloaderMobile] Version ::", VersionGame::getVersionWithBuild(), VersionGame::getVersion(),
             VersionGame::appVersionString());
    Log::add("| CONFIG :: debug: false, android: true, amazon: false, int: true, emulator: false, release: true");

    // Create the logo and the wheel.
    rt::stage().setBackgroundColor(backgroundColor);
    preloaderLogo_ = add(rt::make<Container>(UIParser::loadLayoutRecord("LoaderLogo")));
    progressView_ = add(rt::make<Container>(UIParser::loadLayoutRecord("PrePreloaderViewMobile")));
    progressWheel_ = progressView_->findChild("progressWheel");

    // Place both now, and again in each game step, because the size of the window can change. This also turns the wheel.
    on(FRAME, this, &PrePreloaderMobile::onEnterFrame);
    onEnterFrame();

    // Start the launcher when the player has seen the logo.
    rt::timers().afterMilliseconds(logoTime, this, [this] { startLoadingGame(); });
}

// Called in each game step while the logo is visible. Adapts the logo to the size of the screen and turns the wheel.
void PrePreloaderMobile::onEnterFrame() {
    // Show the logo in the middle of the screen. Its width is 90 % of the screen's short side.
    const double width = rt::stage().pixelWidth(), height = rt::stage().pixelHeight();
    const rt::Rect logo = preloaderLogo_->localBounds();
    const double scale = std::min(width, height) / logo.width * relativeLogoWidth;
    preloaderLogo_->setScale(scale);
    preloaderLogo_->setPosition(width / 2 - logo.centre().x * scale, height / 2 - logo.centre().y * scale);

    // Show the wheel below the logo, and turn it by 8 degrees in each game step.
    if (!progressWheel_) return;
    progressWheel_->setScale(scale);
    progressWheel_->setPosition(width / 2, height / 1.2);
    progressWheel_->setRotation(progressWheel_->rotation() + wheelRotationPerStep);
}

void PrePreloaderMobile::startLoadingGame() {
    off(FRAME, this, &PrePreloaderMobile::onEnterFrame);
    const auto launcher = rt::make<HollyfenLauncherMobile>();
    preloaderLogo_->destruct();
    progressView_->destruct();
    rt::stage().overlay().add(launcher);
    removeAndDispose();
}

} // namespace hollyfen
