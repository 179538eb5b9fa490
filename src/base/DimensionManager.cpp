#include "base/DimensionManager.h"

#include "base/Dim.h"
#include "base/GameApi.h"
#include "base/TimeoutUtil.h"
#include "base/log/Log.h"
#include "runtime/anim/Timers.h"
#include "runtime/device/Device.h"
#include "runtime/display/Stage.h"
#include "toolkit/WebBrowser.h"

#include <algorithm>
#include <optional>
#include <stdexcept>

namespace hollyfen {
namespace {

using rt::devices::Orientation;

constexpr double orientationCheckInterval = 2000; // milliseconds
constexpr int framesWithoutButtons = 5; // how long the buttons stay disabled after the screen was rotated, in units of 1/30 s
constexpr int minWidthForHD = 640;
constexpr double minTabletInches = 3;
constexpr double defaultDpi = 160;

// Owns the listeners and timers that init() starts. They are removed when the next call of init() replaces this object.
struct ScreenChangeListener : rt::CallbackOwner {
    // True if the system has asked to rotate the screen. checkOrientation() sets this back to false when the request is settled.
    bool systemOrientOn = false;
    // The device's new orientation that the first call of tryToRotateScreen() has seen. Empty: the next call is the first.
    std::optional<Orientation> prevOrientation;
};
std::unique_ptr<ScreenChangeListener> screenChangeListener;

int stageWidth() { return std::max(1, rt::stage().pixelWidth()); }
int stageHeight() { return std::max(1, rt::stage().pixelHeight()); }

// Called when the game starts, and whenever the size of the screen changes. Stores the new measurements in the class Dim, where
// all other code reads them.
void measureScreen() {
    // The size in pixels.
    Dim::pixelWidth = stageWidth();
    Dim::pixelHeight = stageHeight();
    const double longSide = std::max(Dim::pixelWidth, Dim::pixelHeight), shortSide = std::min(Dim::pixelWidth, Dim::pixelHeight);

    // The orientation, and the size of a full-screen layout in this orientation. `Dim::HD` is true if the game uses pictures in
    // high resolution.
    const bool isLandscape = Dim::pixelWidth > Dim::pixelHeight;
    Dim::orientation = isLandscape ? DimensionManager::LANDSCAPE : DimensionManager::PORTRAIT;
    if (isLandscape)
        Dim::sizeLayout = Dim::HD ? DimensionManager::sizeHDlayoutLandscape : DimensionManager::sizeNonHDlayoutLandscape;
    else
        Dim::sizeLayout = Dim::HD ? DimensionManager::sizeHDlayoutPortrait : DimensionManager::sizeNonHDlayoutPortrait;

    // `fitScale` is the aspect ratio of the screen, divided by the aspect ratio for which the game is designed. If it is greater
    // than 1, the screen is longer than in the design, and the parts of a level are placed farther apart.
    constexpr int designLongSide = Dim::MOB_GUI_WIDTH, designShortSide = Dim::MOB_GUI_HEIGHT; // 1920 and 1280
    Dim::fitScale = longSide / shortSide * designShortSide / designLongSide;

    // A device is a tablet if its short side is longer than 3 inches.
    const double shortSideInches = shortSide / Dim::DPI;
    Dim::isTablet = shortSideInches > minTabletInches;
}

void finishResize() {
    rt::stage().on(rt::Stage::RESIZE, screenChangeListener.get(), [](rt::Event& event) { DimensionManager::onResize(&event); });
    measureScreen(); // the size may have changed again since onResize(), because the player may still be resizing the window
    rt::stage().setVisible(true);
    DimensionManager::dispatcher().dispatch(DimensionManager::RESIZE);
}

// Returns how the screen must be rotated, so that the game is upright on a device with the orientation `device`. If the player
// turns the device to the right, the picture must turn to the left. Returns nothing if the device lies flat, because the screen
// then stays as it is.
std::optional<Orientation> screenOrientationFor(Orientation device) {
    switch (device) {
    case Orientation::Upright: return Orientation::Upright;
    case Orientation::RotatedRight: return Orientation::RotatedLeft;
    case Orientation::RotatedLeft: return Orientation::RotatedRight;
    case Orientation::UpsideDown: return Orientation::UpsideDown;
    case Orientation::Flat:
    case Orientation::Unknown: break;
    }
    return {};
}

// Returns the name of the orientation for the log.
const char* nameOf(Orientation orientation) {
    switch (orientation) {
    case Orientation::Upright: return "upright";
    case Orientation::RotatedRight: return "rotated right";
    case Orientation::RotatedLeft: return "rotated left";
    case Orientation::UpsideDown: return "upside down";
    case Orientation::Flat: return "flat";
    case Orientation::Unknown: break;
    }
    return "unknown";
}

void rotateScreen(Orientation orientation) {
    DimensionManager::ButtonsDisable = true;
    TimeoutUtil::callAfterFrames(
        screenChangeListener.get(), framesWithoutButtons, [] { DimensionManager::ButtonsDisable = false; },
        TimeoutUtil::Cancellable::No);
    rt::device().info->rotateScreen(orientation);
    Log::add("[DimensionManager] tryOrient :: The screen is now", nameOf(orientation));
}

enum class RotationCheck { Finished, CheckAgainLater };

// Called after the player has turned the device. Rotates the screen, so that the game is upright again. The player may still be
// moving the device. So the first call only looks how they hold it. The second call, usually two seconds later, rotates the
// screen if they still hold it in the same way.
RotationCheck tryToRotateScreen() {
    const Orientation device = rt::device().info->deviceOrientation();
    const std::optional<Orientation> wanted = screenOrientationFor(device);
    if (!wanted) return RotationCheck::Finished; // the device lies flat, so the screen stays as it is

    // If the player has turned the device back, the game is upright again.
    const bool isGameUpright = rt::device().info->screenOrientation() == *wanted;
    std::optional<Orientation>& prevOrientation = screenChangeListener->prevOrientation;
    if (isGameUpright) {
        prevOrientation.reset();
        return RotationCheck::Finished;
    }

    // The first call: remember how the player holds the device.
    const bool isFirstCall = !prevOrientation;
    if (isFirstCall) {
        prevOrientation = device;
        return RotationCheck::CheckAgainLater;
    }

    // The second call: rotate the screen, unless the player has moved the device again.
    if (device == prevOrientation) rotateScreen(*wanted);
    prevOrientation.reset();
    return RotationCheck::Finished;
}

// Rotates the screen if the player has turned the device. Called every two seconds and after each resize.
void checkOrientation() {
    // The operating system asks for a rotation when the player turns the device.
    const bool hasSystemAsked = screenChangeListener->systemOrientOn;
    if (!hasSystemAsked) return;

    // If the screen must not rotate now, for example during an animation, the next call tries again.
    const bool canRotate = Dim::autoOrient && !WebBrowser::onScreen && !GameApi::get().blocksRotation();
    if (!canRotate) return;
    Log::add("Try Orient");

    const RotationCheck result = tryToRotateScreen();
    if (result == RotationCheck::Finished) screenChangeListener->systemOrientOn = false; // do nothing until the system asks again
}

// The game rotates the screen itself, because a rotation by the operating system could interrupt an animation.
bool refuseSystemRotation() {
    Log::add("[DimensionManager] orientationChanging ::", screenChangeListener->systemOrientOn);
    screenChangeListener->systemOrientOn = true; // checkOrientation() rotates the screen soon
    constexpr bool refuse = true;
    return refuse;
}

} // namespace

rt::EventDispatcher& DimensionManager::dispatcher() {
    static rt::EventDispatcher dispatcher;
    return dispatcher;
}

// Called when the game starts, after it has shown its logo. Measures the screen. From now on, the game adapts to each change
// of the screen's size and orientation.
void DimensionManager::init() {
    Log::add("[DimensionManager] init");
    screenChangeListener = std::make_unique<ScreenChangeListener>();

    // Let all buttons work. After a rotation of the screen, the game disables them for a moment.
    ButtonsDisable = false;

    // Use large pictures ("HD") on a large screen, and small pictures on a small screen or an old device.
    const auto screen = rt::device().info->screen();
    const std::string system = rt::device().info->operatingSystem();
    Dim::DPI = screen.dpi > 0 ? screen.dpi : defaultDpi;
    const bool isOldDevice = system.find("iPod") != std::string::npos || system.find("iPad1,") != std::string::npos;
    Dim::HD = screen.width >= minWidthForHD && !isOldDevice;

    // Measure the screen, and start to listen for changes of its size.
    onResize();

    // When the player turns the device, the operating system would rotate the screen at once, even during an animation. So the
    // game rotates the screen itself:
    // - Before each rotation, the system calls refuseSystemRotation(). This function forbids the rotation and remembers it.
    // - checkOrientation() is called every two seconds. It rotates the screen as soon as this is possible.
    if (rt::device().info->hasAccelerometer())
        rt::timers().everyMilliseconds(orientationCheckInterval, screenChangeListener.get(), checkOrientation);
    rt::device().info->addScreenRotationListener(screenChangeListener.get(), refuseSystemRotation);
}

// Called when the size of the screen or of the window has changed. Measures the screen. A moment later, finishResize() adapts the
// game to the new size. `event`: null if init() calls this function when the game starts
void DimensionManager::onResize(const rt::Event* event) {
    Log::add("[DimensionManager] onResize ::", event ? event->type : "null");
    if (!screenChangeListener) throw std::logic_error("stage is not defined. call init() first");

    // Ignore further changes of the size until finishResize() listens for them again. This way, the game adapts only once, even
    // if the size changes several times in a row.
    if (event) rt::stage().off(rt::Stage::RESIZE, screenChangeListener.get());

    measureScreen();

    // Do not draw the game while its layout does not fit. The screen shows the last frame until finishResize() makes the game
    // visible again.
    rt::stage().setVisible(false);
    TimeoutUtil::callAfterFrames(screenChangeListener.get(), 1, finishResize, TimeoutUtil::Cancellable::No);

    // The size may have changed because the player has turned the device.
    checkOrientation();
}

void DimensionManager::setHD(bool on) {
    Dim::HD = on;
    measureScreen();
}

void DimensionManager::turnOnAutoOrient() { Dim::autoOrient = true; }

} // namespace hollyfen
