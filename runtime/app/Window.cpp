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

constexpr double zoomPerNotch = 1.1;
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
    const double wished = desktop::desktopScale();
    SDL_Rect room{};
    // Use the display's full size, because KDE reports wrong sizes for the desktop's panels after a change of the scale factor.
    if (SDL_GetDisplayBounds(0, &room) != 0 || room.w < 1 || room.h < 1) return wished;
    return std::min({wished, maxShareOfDisplay * room.w / width, maxShareOfDisplay * room.h / height});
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
    const int smallest = int(minWindowSide * std::max(1.0, scale));
    if (window_)
        SDL_SetWindowMinimumSize(window_, smallest, smallest);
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
    int points = 0;
    SDL_GetWindowSize(window_, &points, nullptr);
    const double perPoint = double(std::max(pixelWidth(), 1)) / std::max(points, 1);
    SDL_SetWindowSize(window_, int(std::lround(width / perPoint)), int(std::lround(height / perPoint)));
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
    case SDL_QUIT: return app.close();
    case SDL_APP_DIDENTERBACKGROUND: return app.goToBackground();
    case SDL_APP_DIDENTERFOREGROUND: return app.returnToForeground();
    case SDL_DROPTEXT:
    case SDL_DROPFILE: return SDL_free(event.drop.file);
    case SDL_WINDOWEVENT:
        switch (event.window.event) {
        case SDL_WINDOWEVENT_MINIMIZED:
        case SDL_WINDOWEVENT_HIDDEN: return app.goToBackground();
        case SDL_WINDOWEVENT_RESTORED:
        case SDL_WINDOWEVENT_MAXIMIZED:
        case SDL_WINDOWEVENT_SHOWN: return app.returnToForeground();
        case SDL_WINDOWEVENT_SIZE_CHANGED: return app.resize(pixelWidth(), pixelHeight(), app.options().dpi);
        case SDL_WINDOWEVENT_EXPOSED: needsRedraw_ = true; return;
        case SDL_WINDOWEVENT_FOCUS_LOST:
            mousePressed_ = false; // the game gets no event if the mouse button is released over another window
            return app.setFocus(false);
        case SDL_WINDOWEVENT_FOCUS_GAINED: return app.setFocus(true);
        case SDL_WINDOWEVENT_LEAVE:
            // The mouse has left the window. Report a position outside all objects, so that the mouse does not hover over any
            // object.
            if (!mousePressed_) sendTouch(Touch::mouseId, TouchPhase::Hover, {-1, -1});
            return;
        }
        return;
    case SDL_KEYDOWN:
        if (event.key.repeat) return;
        for (const KeyName& key : keyNames)
            if (key.code == event.key.keysym.sym) app.pressKey(key.name);
        return;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        if (event.button.button != SDL_BUTTON_LEFT) return;
        mousePressed_ = event.type == SDL_MOUSEBUTTONDOWN;
        return sendTouch(Touch::mouseId, mousePressed_ ? TouchPhase::Began : TouchPhase::Ended,
                         toPixels(event.button.x, event.button.y));
    case SDL_MOUSEMOTION:
        return sendTouch(Touch::mouseId, mousePressed_ ? TouchPhase::Moved : TouchPhase::Hover,
                         toPixels(event.motion.x, event.motion.y));
    case SDL_MOUSEWHEEL: return handleMouseWheel(event.wheel.preciseY);
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: {
        const auto phase = event.type == SDL_FINGERDOWN ? TouchPhase::Began
                           : event.type == SDL_FINGERUP ? TouchPhase::Ended
                                                        : TouchPhase::Moved;
        return sendTouch(stageFingerId(event.tfinger.fingerId, phase == TouchPhase::Ended), phase,
                         {double(event.tfinger.x) * pixelWidth(), double(event.tfinger.y) * pixelHeight()});
    }
    }
}

// Passes a touch to the stage. A drag may cause many moves in one game step, so moves are collected and only the last position is
// sent.
void Window::sendTouch(int finger, TouchPhase phase, Point at) {
    if (phase == TouchPhase::Moved) {
        const auto known = std::ranges::find(pendingTouchMoves_, finger, &std::pair<int, Point>::first);
        if (known != pendingTouchMoves_.end())
            known->second = at;
        else
            pendingTouchMoves_.emplace_back(finger, at);
        return;
    }
    sendTouchMoves();
    if (phase == TouchPhase::Began)
        app().setFocus(true); // a click gives the window the focus, but SDL may report the focus later
    stage().touch(finger, phase, at);
}

void Window::sendTouchMoves() {
    for (const auto& [finger, at] : std::exchange(pendingTouchMoves_, {})) stage().touch(finger, TouchPhase::Moved, at);
}

// Returns the finger's id on the stage: the lowest free number, starting with 1. The system's finger ids can be any number.
int Window::stageFingerId(std::int64_t systemId, bool ended) {
    constexpr std::int64_t free = -1;
    auto place = std::ranges::find(systemFingerIds_, systemId);
    if (place == systemFingerIds_.end()) place = std::ranges::find(systemFingerIds_, free);
    if (place == systemFingerIds_.end()) place = systemFingerIds_.insert(place, free);
    *place = ended ? free : systemId;
    return int(place - systemFingerIds_.begin()) + 1;
}

Point Window::toPixels(int x, int y) const {
    int width = 0, height = 0;
    SDL_GetWindowSize(window_, &width, &height);
    return {double(x) * pixelWidth() / std::max(width, 1), double(y) * pixelHeight() / std::max(height, 1)};
}

void Window::handleMouseWheel(double notches) {
    int x = 0, y = 0;
    SDL_GetMouseState(&x, &y);
    stage().simulatePinch(toPixels(x, y), std::pow(zoomPerNotch, notches));
}

} // namespace rt
