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

// Thrown if a test or a command asks for something that a player could not do at the moment, or if a command is invalid. The
// message gives the reason, for example "btnPlay is covered by dialog".
class Refusal : public std::runtime_error {
public:
    using runtime_error::runtime_error;
};

std::string className(const rt::DisplayObject& object); // returns the name of the object's class, without its namespace

// Runs the game on a simulated device without a display, and plays it like a person, for example by touching buttons. The game's
// time does not advance by itself, but only in functions such as run(). Most functions throw a Refusal if a player could not do
// the same at the moment. Only one Driver can exist at a time, because the runtime has global state.
class Driver {
public:
    Driver();
    ~Driver(); // calls quit()
    Driver(const Driver&) = delete;

    // Set these members before you call start().
    rt::App::Options options;
    std::function<void()> game; // adds the game to the stage; if null, start() starts only the runtime
    // Functions that start() calls once, before it starts the game. They can change the game's stored data.
    std::vector<std::function<void()>> preparations;
    rt::Network network = rt::Network::Loopback;
    rt::scripted::Set devices;

    void start();
    bool started() const { return started_; }
    void quit(); // closes the game, as if the player had closed its window; does nothing if the game is not running
    void background();
    void foreground();
    void run(double seconds); // advances the game by this time as fast as possible, and waits for pending requests in each frame
    // Advances the game in real time, without waiting for pending requests. Use this to test how the game reacts to slow servers.
    void wait(double seconds);
    void resize(int width, int height, double dpi = 0);
    void setNetwork(rt::Network network);
    void answerAlert(const std::string& button); // `button` is the button's text, or its index ("0" is the first button)

    // All points are positions on the screen, in pixels. at() returns a point where the player can touch an object. `path`
    // contains names of objects. For example, "dialog/btnClose" is an object "btnClose" somewhere inside an object "dialog".
    rt::Point at(const std::string& path) const;
    void press(const std::string& path) { tap(at(path)); }
    void tap(rt::Point point);
    void swipe(rt::Point from, rt::Point to, double seconds = 0.2);
    void hold(rt::Point point); // puts a finger on the screen, until release() is called
    void release(rt::Point point);
    void pinch(rt::Point centre, double factor);
    void key(const std::string& name); // presses the device's key "back" or "menu"

    // Returns the front-most object with this path, even if the object is hidden. Null: there is no such object.
    rt::DisplayObject* find(const std::string& path) const;
    std::string tree(const std::string& path = {}) const; // lists the object `path` and everything inside it; empty: all objects
    std::string texts() const;                            // lists all visible texts with their positions
    // Returns the shortest path with which press() touches this object. If there is no such path, for example because the object
    // has no name, returns a position such as "540 960". If the player cannot touch the object, returns an empty text.
    std::string pathTo(const rt::DisplayObject& object) const;
    void shot(const std::string& file) const; // saves a screenshot as a PNG file

private:
    void noticeEnd();
    void touch(int finger, rt::TouchPhase phase, rt::Point point);

    bool started_ = false;
};

} // namespace drive
