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

// Creates the game window, which stays hidden until show() is called. If this fails, logs an error, and `window_` stays null.
// `width` and `height` are in points. On a display with a high pixel density, a point is larger than a pixel.
Window::Window(const std::string& title, int width, int height) {
    // Set the options of SDL, the library that opens the window. They must be set before SDL opens the display.
    //
    // Without the first two options, SDL may report touches as mouse events too, and mouse events as touches.
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
    SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
    SDL_SetHint("SDL_PEN_TOUCH_EVENTS", "0"); // do not report pens as touches; needed if SDL 2 runs on top of SDL 3
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0"); // otherwise KDE turns off its desktop effects
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");           // a click that activates the window also reaches the game

    // Open the display. Set the error handlers first. Otherwise, the game would end if the X server rejects one of SDL's first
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

    // Create the window. The scale makes it larger if the player has set larger texts and windows for the whole desktop.
    setGlAttributes(); // must be called before the window is created
    const double scale = windowScale(width, height);
    window_ =
        SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, int(width * scale), int(height * scale),
                         SDL_WINDOW_HIDDEN | SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);

    // Do not let the player make the window so small that its texts are not readable.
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

// Called in each game step. Handles everything that has happened to the window since the last step, such as clicks and keys.
void Window::handleEvents(App& app) {
    SDL_Event event;
    while (SDL_PollEvent(&event)) {
        lastEventTime_ = SDL_GetTicks64(); // the game draws fewer frames if there was no event for some minutes
        runGuarded("input", [&] { handleEvent(app, event); });
    }

    // handleEvent() only collects the movements of the mouse and the fingers. Now pass them to the game.
    runGuarded("input", [this] { sendTouchMoves(); });
}

// Handles one event of the window system. Passes touches and mouse events to the stage, and all other events to the app. The left
// mouse button counts as a finger.
void Window::handleEvent(App& app, const SDL_Event& event) {
    switch (event.type) {
    // The window or the whole program.
    case SDL_QUIT: app.close(); break;
    case SDL_APP_DIDENTERBACKGROUND: app.goToBackground(); break;
    case SDL_APP_DIDENTERFOREGROUND: app.returnToForeground(); break;
    case SDL_WINDOWEVENT: handleWindowEvent(app, event.window.event); break;

    // The player has dragged a text or file onto the window. The game ignores it, but must free the memory of the text.
    case SDL_DROPTEXT:
    case SDL_DROPFILE: SDL_free(event.drop.file); break;

    // Keys. The game only uses the keys for "back" and "menu".
    case SDL_KEYDOWN:
        if (event.key.repeat) break; // the player holds the key down
        for (const KeyName& key : keyNames)
            if (key.code == event.key.keysym.sym) app.pressKey(key.name);
        break;

    // The mouse.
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

    // Fingers on a touch screen.
    case SDL_FINGERDOWN: handleFinger(event.tfinger, TouchPhase::Began); break;
    case SDL_FINGERMOTION: handleFinger(event.tfinger, TouchPhase::Moved); break;
    case SDL_FINGERUP: handleFinger(event.tfinger, TouchPhase::Ended); break;
    }
}

// Called when something has happened to the game window, for example when the player has minimised it. `type` says what has
// happened.
void Window::handleWindowEvent(App& app, int type) {
    switch (type) {
    // The game pauses while the player cannot see the window.
    case SDL_WINDOWEVENT_MINIMIZED:
    case SDL_WINDOWEVENT_HIDDEN: app.goToBackground(); break;
    case SDL_WINDOWEVENT_RESTORED:
    case SDL_WINDOWEVENT_MAXIMIZED:
    case SDL_WINDOWEVENT_SHOWN: app.returnToForeground(); break;

    case SDL_WINDOWEVENT_SIZE_CHANGED: app.resize(pixelWidth(), pixelHeight(), app.options().dpi); break;

    // The window has lost its contents. The main loop draws them again.
    case SDL_WINDOWEVENT_EXPOSED: needsRedraw_ = true; break;

    // The window loses the focus when the player clicks on another window. The game continues, because its window may still be
    // visible.
    case SDL_WINDOWEVENT_FOCUS_LOST:
        mousePressed_ = false; // the game gets no event if the mouse button is released over another window
        app.setFocus(false);
        break;
    case SDL_WINDOWEVENT_FOCUS_GAINED: app.setFocus(true); break;

    // The mouse has left the window. Report a position outside all objects, so that no button looks as if the mouse were over it.
    case SDL_WINDOWEVENT_LEAVE:
        if (!mousePressed_) sendTouch(Touch::mouseId, TouchPhase::Hover, {-1, -1});
        break;
    }
}

void Window::handleFinger(const SDL_TouchFingerEvent& event, TouchPhase phase) {
    const int fingerId = findOrAddFinger(event.fingerId);
    if (phase == TouchPhase::Ended) systemFingerIds_[std::size_t(fingerId - 1)] = noFinger;
    // SDL reports positions from 0 to 1.
    sendTouch(fingerId, phase, {double(event.x) * pixelWidth(), double(event.y) * pixelHeight()});
}

// Passes a touch of a finger or the mouse to the stage, which finds the touched object. `phase` says whether the touch begins,
// moves or ends. `position` is in pixels.
void Window::sendTouch(int fingerId, TouchPhase phase, Point position) {
    // A finger may move many times in one game step. So only remember its last position. handleEvents() sends it at the end of
    // the step's events.
    if (phase == TouchPhase::Moved) {
        const auto pendingMove = std::ranges::find(pendingTouchMoves_, fingerId, &TouchMove::fingerId);
        if (pendingMove != pendingTouchMoves_.end())
            pendingMove->position = position;
        else
            pendingTouchMoves_.push_back({fingerId, position});
        return;
    }

    // Send the remembered moves first, because they happened before this touch.
    sendTouchMoves();

    // A click gives the window the focus, but SDL may report the focus later. So set the focus now.
    if (phase == TouchPhase::Began) app().setFocus(true);
    stage().touch(fingerId, phase, position);
}

void Window::sendTouchMoves() {
    for (const TouchMove& move : std::exchange(pendingTouchMoves_, {}))
        stage().touch(move.fingerId, TouchPhase::Moved, move.position);
}

// Returns the finger's id on the stage. A new finger gets the lowest free id, starting with 1, because the system's ids can be
// any numbers.
int Window::findOrAddFinger(std::int64_t systemId) {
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
