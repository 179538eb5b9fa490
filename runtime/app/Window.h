#pragma once

#include "runtime/display/Touch.h"

#include <cstdint>
#include <string>
#include <vector>

struct SDL_TouchFingerEvent;
struct SDL_Window;
union SDL_Event;

namespace rt {

class App;
class Bitmap;

// The game window on the desktop. Forwards window events to the app and the stage. Used only by App.
class Window {
public:
    Window(const std::string& title, int width, int height); // size in points, reduced if the display is too small
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;
    ~Window();

    explicit operator bool() const { return window_; }
    bool hasDisplay() const { return hasDisplay_; } // true if there is a display, even if no window could be created on it
    SDL_Window* sdlWindow() const { return window_; }
    int pixelWidth() const;
    int pixelHeight() const;
    double dpi() const; // pixel density of the display; 0: unknown
    void setPixelSize(int width, int height);
    void setIcon(const Bitmap& icon);
    void show(); // call it when the game is ready to draw
    void hide();
    void bringToFront();
    bool takeRedrawRequest(); // true if the window's contents were lost since the last call and must be drawn again
    double secondsSinceEvent() const;

    void handleEvents(App& app);
    void waitForEvent(double milliseconds); // waits at most this long

private:
    struct TouchMove {
        int fingerId;
        Point position;
    };
    static constexpr std::int64_t noFinger = -1;

    void handleEvent(App& app, const SDL_Event& event);
    void handleWindowEvent(App& app, int type);
    void handleFinger(const SDL_TouchFingerEvent& event, TouchPhase phase);
    void sendTouch(int fingerId, TouchPhase phase, Point position);
    void sendTouchMoves();
    int findOrAddFinger(std::int64_t systemId);
    Point toPixels(int x, int y) const; // converts a mouse position from points to pixels
    void handleMouseWheel(double notches);

    SDL_Window* window_ = nullptr;
    std::vector<std::int64_t> systemFingerIds_; // a finger's index + 1 is its id on the stage; `noFinger`: this id is free
    std::vector<TouchMove> pendingTouchMoves_;  // of the mouse and the fingers
    std::uint64_t lastEventTime_ = 0;           // from SDL_GetTicks64()
    bool hasDisplay_ = false, mousePressed_ = false, needsRedraw_ = false;
};

} // namespace rt
