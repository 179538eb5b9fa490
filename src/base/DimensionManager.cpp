#include "base/DimensionManager.h"

#include "base/Dim.h"
#include "base/Shell.h"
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

constexpr double checkEvery = 2000;     // milliseconds between two checks of the device's orientation
constexpr int framesWithoutButtons = 5; // how long the buttons stay disabled after the screen was rotated, in units of 1/30 s
constexpr int leastWidthOfHD = 640;
constexpr double tabletInches = 3;
constexpr double defaultDensity = 160;

// Owns the listeners and timers that init() starts. They are removed when the next call of init() replaces this object.
struct Watch : rt::Owner {
    bool systemOrientOn = false; // true if the system has asked to rotate the screen
    // The device's new orientation, found by the last check; empty: none. If the next check confirms it, the screen is rotated.
    std::optional<Orientation> prevOrientation;
};
std::unique_ptr<Watch> watch;

int stageWidth() { return std::max(1, rt::stage().pixelWidth()); }
int stageHeight() { return std::max(1, rt::stage().pixelHeight()); }

void measure() {
    Dim::W = stageWidth();
    Dim::H = stageHeight();
    const double longSide = std::max(Dim::W, Dim::H), shortSide = std::min(Dim::W, Dim::H);
    const bool landscape = Dim::W > Dim::H;
    Dim::orientation = landscape ? DimensionManager::LANDSCAPE : DimensionManager::PORTRAIT;
    if (landscape)
        Dim::sizeLayout = Dim::HD ? DimensionManager::sizeHDlayoutLandscape : DimensionManager::sizeNonHDlayoutLandscape;
    else
        Dim::sizeLayout = Dim::HD ? DimensionManager::sizeHDlayoutPortrait : DimensionManager::sizeNonHDlayoutPortrait;
    Dim::fitScale = longSide / shortSide * Dim::MOB_GUI_HEIGHT / Dim::MOB_GUI_WIDTH;
    Dim::tablet = shortSide / Dim::DPI > tabletInches;
    Dim::H2 = Dim::H;
}

void finishResize() {
    rt::stage().on(rt::Stage::RESIZE, watch.get(), [](rt::Event& event) { DimensionManager::onResize(&event); });
    measure(); // the size may have changed again since onResize(), because the player may still be dragging the window's edge
    rt::stage().setVisible(true);
    DimensionManager::dispatcher().dispatch(DimensionManager::RESIZE);
}

// Returns how the screen must be rotated, so that the game is upright on a device with the orientation `device`.
std::optional<Orientation> matching(Orientation device) {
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
    // Use OnClear::Keep: if TimeoutUtil::clearQueue() dropped this call, the buttons would stay disabled.
    TimeoutUtil::timeout(
        watch.get(), framesWithoutButtons, [] { DimensionManager::ButtonsDisable = false; }, TimeoutUtil::OnClear::Keep);
    rt::device().facts->rotateScreen(orientation);
    Log::add("[DimensionManager] tryOrient :: The screen is now", nameOf(orientation));
}

// Returns true while the screen must not be rotated, for example because it shows a web page.
bool mustStay() { return WebBrowser::onScreen || Shell::get().blocksRotation(); }

void checkOrientation() {
    if (!watch->systemOrientOn || !Dim::autoOrient || mustStay()) return;
    Log::add("Try Orient");
    const Orientation device = rt::device().facts->deviceOrientation();
    if (const auto wanted = matching(device)) {
        if (rt::device().facts->screenOrientation() == *wanted) {
            watch->prevOrientation.reset();
        } else if (!watch->prevOrientation) {
            watch->prevOrientation = device;
        } else {
            if (watch->prevOrientation == device) rotateScreen(*wanted);
            watch->prevOrientation.reset();
        }
    }
    if (watch->prevOrientation != device) watch->systemOrientOn = false;
}

// The game rotates the screen itself, because a rotation by the operating system could interrupt an animation.
bool refuseTurn() {
    Log::add("[DimensionManager] orientationChanging ::", watch->systemOrientOn);
    return watch->systemOrientOn = true;
}

} // namespace

rt::Dispatcher& DimensionManager::dispatcher() {
    static rt::Dispatcher dispatcher;
    return dispatcher;
}

void DimensionManager::init() {
    Log::add("[DimensionManager] init");
    watch = std::make_unique<Watch>();
    ButtonsDisable = false;

    const auto screen = rt::device().facts->screen();
    const std::string system = rt::device().facts->system();
    Dim::DPI = screen.dpi > 0 ? screen.dpi : defaultDensity;
    // Dim::HD does not change when the window is resized, because only one size of the pictures (HD or SD) is installed.
    Dim::HD =
        screen.width >= leastWidthOfHD && system.find("iPod") == std::string::npos && system.find("iPad1,") == std::string::npos;

    onResize();
    if (rt::device().facts->hasAccelerometer()) rt::timers().every(checkEvery, watch.get(), checkOrientation);
    rt::device().facts->onRotationNotice(watch.get(), refuseTurn);
}

void DimensionManager::onResize(const rt::Event* event) {
    Log::add("[DimensionManager] onResize ::", event ? event->type : "null");
    if (!watch) throw std::logic_error("stage is not defined. call init() first");
    if (event) rt::stage().off(rt::Stage::RESIZE, watch.get());
    measure();
    rt::stage().setVisible(false); // the screen shows the last frame until finishResize() is called
    TimeoutUtil::timeout(watch.get(), 1, finishResize, TimeoutUtil::OnClear::Keep);
    checkOrientation();
}

void DimensionManager::setHD(bool on) {
    Dim::HD = on;
    measure();
}

void DimensionManager::turnOnAutoOrient() { Dim::autoOrient = true; }

} // namespace hollyfen
