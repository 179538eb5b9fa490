#include "runtime/app/Window.h"

#include "runtime/app/App.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Log.h"
#include "runtime/device/Desktop.h"
#include "runtime/display/Stage.h"
#include "runtime/gpu/Renderer.h"

#include <SDL.h>
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace rt {
namespace {

constexpr double zoomPerNotch = 1.1; // notch: the smallest turn of the mouse wheel
constexpr int minWindowSide = 280; // smallest width and height of the window, in points; text in a smaller window is not readable
// At the start, the window fills at most this part of the display's width and height. The rest is for the title bar and the
// desktop's panel.
constexpr double maxShareOfDisplay = 0.85;

struct KeyName {
    SDL_Keycode code;
    const char* name;
};
constexpr KeyName keyNames[] = {
    {SDLK_ESCAPE, "back"}, {SDLK_BACKSPACE, "back"}, {SDLK_AC_BACK, "back"}, {SDLK_F1, "menu"}, {SDLK_MENU, "menu"},
};

// Prefers X11, because Wayland does not report that a window was minimised. The player can choose another driver with the
// environment variable SDL_VIDEODRIVER.
bool initSdlVideo() {
    if (SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11", SDL_HINT_DEFAULT)) {
        if (SDL_InitSubSystem(SDL_INIT_VIDEO) == 0) return true;
        SDL_ResetHint(SDL_HINT_VIDEODRIVER);
    }
    return SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
}

// Returns the desktop's scale factor, or a smaller one if the window would not fit on the display.
double windowScale(int width, int height) {
    const double desktopScale = desktop::desktopScale();
    SDL_Rect display{};
    // Use the display's full size, because KDE reports wrong sizes for the desktop's panels after a change of the scale factor.
    if (SDL_GetDisplayBounds(0, &display) != 0 || display.w < 1 || display.h < 1) return desktopScale;
    return std::min({desktopScale, maxShareOfDisplay * display.w / width, maxShareOfDisplay * display.h / height});
}

} // namespace

Window::Window(const std::string& title, int width, int height) {
    // Without these hints, SDL may report touches as mouse events too, and mouse events as touches.
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
    SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
    SDL_SetHint("SDL_PEN_TOUCH_EVENTS", "0"); // do not report pens as touches; needed if SDL 2 runs on top of SDL 3
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0"); // otherwise KDE turns off its desktop effects
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");           // a click that activates the window also reaches the game
    // Must be called before SDL opens the display. Otherwise, the game would end if the X server rejects one of SDL's first
    // requests.
    desktop::installXErrorHandlers();
    if (!initSdlVideo()) {
        log::error("Cannot open the display: {}", SDL_GetError());
        return;
    }
    // Without a display, SDL uses a driver that shows nothing. Accept such a driver only if it was chosen with SDL_VIDEODRIVER.
    const std::string_view driver = SDL_GetCurrentVideoDriver();
    if ((driver == "offscreen" || driver == "dummy") && !std::getenv("SDL_VIDEODRIVER")) {
        const char* const display = std::getenv("DISPLAY");
        log::error("There is no display to show the game on; DISPLAY is \"{}\"", display ? display : "");
        return;
    }
    hasDisplay_ = true;
    setGlAttributes();
    const double scale = windowScale(width, height);
    window_ =
        SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, int(width * scale), int(height * scale),
                         SDL_WINDOW_HIDDEN | SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
    const int minSide = int(minWindowSide * std::max(1.0, scale));
    if (window_)
        SDL_SetWindowMinimumSize(window_, minSide, minSide);
    else
        log::error("Cannot create the window: {}", SDL_GetError());
}

Window::~Window() {
    if (window_) SDL_DestroyWindow(window_);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

int Window::pixelWidth() const {
    int width = 0;
    SDL_GL_GetDrawableSize(window_, &width, nullptr);
    return width;
}

int Window::pixelHeight() const {
    int height = 0;
    SDL_GL_GetDrawableSize(window_, nullptr, &height);
    return height;
}

double Window::dpi() const {
    float diagonal = 0;
    return SDL_GetDisplayDPI(SDL_GetWindowDisplayIndex(window_), &diagonal, nullptr, nullptr) == 0 ? diagonal : 0;
}

void Window::setPixelSize(int width, int height) {
    int widthInPoints = 0;
    SDL_GetWindowSize(window_, &widthInPoints, nullptr);
    const double pixelsPerPoint = double(std::max(pixelWidth(), 1)) / std::max(widthInPoints, 1);
    SDL_SetWindowSize(window_, int(std::lround(width / pixelsPerPoint)), int(std::lround(height / pixelsPerPoint)));
}

void Window::setIcon(const Bitmap& icon) {
    const int width = icon.width(), height = icon.height();
    std::vector<std::uint32_t> pixels = icon.readPixels(0, 0, width, height);
    SDL_Surface* const picture =
        SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), width, height, 32, width * 4, SDL_PIXELFORMAT_ARGB8888);
    SDL_SetWindowIcon(window_, picture);
    SDL_FreeSurface(picture);
}

void Window::show() { SDL_ShowWindow(window_); }
void Window::hide() { SDL_HideWindow(window_); }

void Window::bringToFront() {
    if (!desktop::activateWindow()) SDL_RaiseWindow(window_);
}

bool Window::takeRedrawRequest() { return std::exchange(needsRedraw_, false); }

double Window::secondsSinceEvent() const { return double(SDL_GetTicks64() - lastEventTime_) / 1000; }

void Window::waitForEvent(double milliseconds) { SDL_WaitEventTimeout(nullptr, std::max(int(milliseconds), 1)); }

void Window::handleEvents(App& app) {
    SDL_Event event;
    while (SDL_PollEvent(&event)) {
        lastEventTime_ = SDL_GetTicks64();
        runGuarded("input", [&] { handleEvent(app, event); });
    }
    runGuarded("input", [this] { sendTouchMoves(); });
}

void Window::handleEvent(App& app, const SDL_Event& event) {
    switch (event.type) {
    case SDL_QUIT: app.close(); break;
    case SDL_APP_DIDENTERBACKGROUND: app.goToBackground(); break;
    case SDL_APP_DIDENTERFOREGROUND: app.returnToForeground(); break;
    case SDL_WINDOWEVENT: handleWindowEvent(app, event.window.event); break;
    case SDL_DROPTEXT:
    case SDL_DROPFILE:
        SDL_free(event.drop.file); // the game accepts no drops, but SDL requires that the receiver frees the text
        break;
    case SDL_KEYDOWN:
        if (event.key.repeat) break;
        for (const KeyName& key : keyNames)
            if (key.code == event.key.keysym.sym) app.pressKey(key.name);
        break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        if (event.button.button != SDL_BUTTON_LEFT) break;
        mousePressed_ = event.type == SDL_MOUSEBUTTONDOWN;
        sendTouch(Touch::mouseId, mousePressed_ ? TouchPhase::Began : TouchPhase::Ended,
                  toPixels(event.button.x, event.button.y));
        break;
    case SDL_MOUSEMOTION:
        sendTouch(Touch::mouseId, mousePressed_ ? TouchPhase::Moved : TouchPhase::Hover,
                  toPixels(event.motion.x, event.motion.y));
        break;
    case SDL_MOUSEWHEEL: handleMouseWheel(event.wheel.preciseY); break;
    case SDL_FINGERDOWN: handleFinger(event.tfinger, TouchPhase::Began); break;
    case SDL_FINGERMOTION: handleFinger(event.tfinger, TouchPhase::Moved); break;
    case SDL_FINGERUP: handleFinger(event.tfinger, TouchPhase::Ended); break;
    }
}

void Window::handleWindowEvent(App& app, int type) {
    switch (type) {
    case SDL_WINDOWEVENT_MINIMIZED:
    case SDL_WINDOWEVENT_HIDDEN: app.goToBackground(); break;
    case SDL_WINDOWEVENT_RESTORED:
    case SDL_WINDOWEVENT_MAXIMIZED:
    case SDL_WINDOWEVENT_SHOWN: app.returnToForeground(); break;
    case SDL_WINDOWEVENT_SIZE_CHANGED: app.resize(pixelWidth(), pixelHeight(), app.options().dpi); break;
    case SDL_WINDOWEVENT_EXPOSED: needsRedraw_ = true; break;
    case SDL_WINDOWEVENT_FOCUS_LOST:
        mousePressed_ = false; // the game gets no event if the mouse button is released over another window
        app.setFocus(false);
        break;
    case SDL_WINDOWEVENT_FOCUS_GAINED: app.setFocus(true); break;
    case SDL_WINDOWEVENT_LEAVE:
        // The mouse has left the window. Report a position outside all objects, so that the mouse does not hover over any object.
        if (!mousePressed_) sendTouch(Touch::mouseId, TouchPhase::Hover, {-1, -1});
        break;
    }
}

void Window::handleFinger(const SDL_TouchFingerEvent& event, TouchPhase phase) {
    const int fingerId = stageFingerId(event.fingerId);
    if (phase == TouchPhase::Ended) systemFingerIds_[std::size_t(fingerId - 1)] = noFinger;
    // SDL reports positions from 0 to 1.
    sendTouch(fingerId, phase, {double(event.x) * pixelWidth(), double(event.y) * pixelHeight()});
}

// Passes a touch to the stage. A drag may cause many moves in one game step, so moves are collected and only the last position is
// sent.
void Window::sendTouch(int fingerId, TouchPhase phase, Point position) {
    if (phase == TouchPhase::Moved) {
        const auto pendingMove = std::ranges::find(pendingTouchMoves_, fingerId, &TouchMove::fingerId);
        if (pendingMove != pendingTouchMoves_.end())
            pendingMove->position = position;
        else
            pendingTouchMoves_.push_back({fingerId, position});
        return;
    }
    sendTouchMoves();
    if (phase == TouchPhase::Began)
        app().setFocus(true); // a click gives the window the focus, but SDL may report the focus later
    stage().touch(fingerId, phase, position);
}

void Window::sendTouchMoves() {
    for (const TouchMove& move : std::exchange(pendingTouchMoves_, {}))
        stage().touch(move.fingerId, TouchPhase::Moved, move.position);
}

// Returns the finger's id on the stage. A new finger gets the lowest free id, starting with 1, because the system's ids can be
// any numbers.
int Window::stageFingerId(std::int64_t systemId) {
    auto finger = std::ranges::find(systemFingerIds_, systemId);
    if (finger == systemFingerIds_.end()) finger = std::ranges::find(systemFingerIds_, noFinger);
    if (finger == systemFingerIds_.end()) finger = systemFingerIds_.insert(finger, noFinger);
    *finger = systemId;
    return int(finger - systemFingerIds_.begin()) + 1;
}

Point Window::toPixels(int x, int y) const {
    int widthInPoints = 0, heightInPoints = 0;
    SDL_GetWindowSize(window_, &widthInPoints, &heightInPoints);
    return {double(x) * pixelWidth() / std::max(widthInPoints, 1), double(y) * pixelHeight() / std::max(heightInPoints, 1)};
}

// The mouse wheel zooms like a pinch with two fingers.
void Window::handleMouseWheel(double notches) {
    int x = 0, y = 0;
    SDL_GetMouseState(&x, &y);
    stage().simulatePinch(toPixels(x, y), std::pow(zoomPerNotch, notches));
}

} // namespace rt
