#pragma once

#include "runtime/display/Touch.h"

#include <cstdint>
#include <string>
#include <vector>

struct SDL_Window;
union SDL_Event;

namespace rt {

class App;
class Bitmap;

// The window of the system: brings its events to the app and the stage. For App alone.
class Window {
public:
    Window(const std::string& title, int width, int height); // of points; the stage counts pixels. It fits its display
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;
    ~Window();

    explicit operator bool() const { return window_; }
    bool hasDisplay() const { return hasDisplay_; } // also when no window could be made there
    SDL_Window* handle() const { return window_; }
    int pixelWidth() const;
    int pixelHeight() const;
    double dpi() const; // 0: the system does not tell
    void setPixelSize(int width, int height);
    void setIcon(const Bitmap& icon);
    void show(); // once the game can draw into it
    void hide();
    void toFront();
    bool takeUncovered(); // since the last call: the system has lost what the window showed
    double secondsSinceEvent() const;

    void pump(App& app);             // everything that has happened since the last call
    void await(double milliseconds); // rests until then, or until something happens

private:
    void take(App& app, const SDL_Event& event);
    void touch(int finger, TouchPhase phase, Point at);
    void sendMoves();
    int fingerOf(std::int64_t systemId, bool ended);
    Point pixels(int x, int y) const; // of a mouse event
    void zoom(double notches);

    SDL_Window* window_ = nullptr;
    std::vector<std::int64_t> fingers_;        // system ids; the place + 1 is the stage's id
    std::vector<std::pair<int, Point>> moves_; // not yet told: a frame has one move for each finger
    std::uint64_t lastEvent_ = 0;              // SDL_GetTicks64 at the last window event
    bool hasDisplay_ = false, pressed_ = false, uncovered_ = false;
};

} // namespace rt
