#pragma once

#include "runtime/app/App.h"
#include "runtime/device/Scripted.h"
#include "runtime/display/DisplayObject.h"
#include "runtime/net/Http.h"

#include <functional>
#include <stdexcept>
#include <string>
#include <vector>

namespace drive {

// Says why a player could not do something, for example "btnPlay is covered by dialog".
class Refusal : public std::runtime_error {
public:
    using runtime_error::runtime_error;
};

std::string className(const rt::DisplayObject& object); // without its namespace

// Plays the game as a person would, in stepped time and on scripted devices. Throws a Refusal for anything that a player could
// not do. It replaces the program's frame loop, so only one Driver can exist at a time.
class Driver {
public:
    Driver();
    ~Driver(); // ends the game, as quit() does
    Driver(const Driver&) = delete;

    // Set these up before start().
    rt::App::Options options;
    std::function<void()> game; // adds the game to the stage; null: only the runtime runs
    // run once by start(), when the stores are available and the game has not begun
    std::vector<std::function<void()>> preparations;
    rt::Network network = rt::Network::Loopback;
    rt::scripted::Set devices;

    void start();
    bool started() const { return started_; }
    void quit(); // the player closes the window
    void background();
    void foreground();
    void run(double seconds);
    void wait(double seconds); // real time and game time pass together; unlike run(), does not wait for pending requests
    void resize(int width, int height, double dpi = 0);
    void setNetwork(rt::Network network);
    void answerAlert(const std::string& button); // the button's text, or its number from 0

    // Touches take screen coordinates. `at` returns the point where a player would touch an object. `path` consists of
    // instance names, such as "dialog/btnClose".
    rt::Point at(const std::string& path) const;
    void press(const std::string& path) { tap(at(path)); }
    void tap(rt::Point point);
    void swipe(rt::Point from, rt::Point to, double seconds = 0.2);
    void hold(rt::Point point); // until release()
    void release(rt::Point point);
    void pinch(rt::Point centre, double factor);
    void key(const std::string& name); // "back", "menu"

    rt::DisplayObject* find(const std::string& path) const; // the front-most object with this path, visible or not; null: none
    std::string tree(const std::string& path = {}) const;
    std::string texts() const;
    // The shortest path with which press() reaches the object, or "X Y" if there is none. Empty if the object cannot be
    // touched.
    std::string pathTo(const rt::DisplayObject& object) const;
    void shot(const std::string& file) const; // what the player sees, as PNG

private:
    void noticeEnd();
    void touch(int finger, rt::TouchPhase phase, rt::Point point);

    bool started_ = false;
};

} // namespace drive
