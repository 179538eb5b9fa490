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

// Thrown if an action is invalid or if a player could not do it now, for example because "btnPlay is covered by dialog".
class ActionError : public std::runtime_error {
public:
    using runtime_error::runtime_error;
};

std::string className(const rt::DisplayObject& object); // returns the name of the object's class, without its namespace

// Runs the game on a simulated device, and plays it like a person. Game time only advances in functions such as run(). Only one
// Driver may exist at a time.
class Driver {
public:
    Driver();
    ~Driver(); // calls quit()
    Driver(const Driver&) = delete;

    // Set these members before you call start().
    rt::App::Options options;
    std::function<void()> addGame; // adds the game to the stage; if null, start() starts only the runtime
    // Functions that start() calls once, before it starts the game. They can change the game's stored data.
    std::vector<std::function<void()>> preparations;
    rt::NetworkAccess network = rt::NetworkAccess::Loopback;
    rt::scripted::FakeDevice fakeDevice;

    void start();
    bool isRunning() const { return isRunning_; }
    void quit(); // closes the game, as if the player had closed its window; does nothing if the game is not running
    void sendToBackground();
    void bringToForeground();
    void run(double seconds); // advances the game by this time as fast as possible, and waits for pending requests in each frame
    // Advances the game in real time, without waiting for pending requests. Use this to test how the game reacts to slow servers.
    void runInRealTime(double seconds);
    void resize(int width, int height, double dpi = 0);
    void setNetwork(rt::NetworkAccess network);
    void answerAlert(const std::string& button); // `button` is the button's text, or its index ("0" is the first button)

    // Returns a point where the player can touch an object. For example, the path "dialog/btnClose" means an object "btnClose"
    // somewhere inside an object "dialog".
    rt::Point touchPoint(const std::string& path) const;
    void press(const std::string& path) { tap(touchPoint(path)); }
    void tap(rt::Point point); // all points are positions on the screen, in pixels
    void swipe(rt::Point from, rt::Point to, double seconds = 0.2);
    void hold(rt::Point point); // puts a finger on the screen, until release() is called
    void release(rt::Point point);
    void pinch(rt::Point centre, double factor);
    void pressKey(const std::string& name); // presses the device's key "back" or "menu"

    // Returns the front-most object with this path, even if the object is hidden. Null: there is no such object.
    rt::DisplayObject* find(const std::string& path) const;
    std::string
    objectTree(const std::string& path = {}) const; // lists the object `path` and everything inside it; empty: all objects
    std::string visibleTexts() const;               // lists all visible texts with their positions
    // Returns a path with which press() finds this object, such as "dialog/btnClose". If there is no such path, returns a
    // position such as "540 960". Returns an empty text if the player cannot touch the object.
    std::string pathTo(const rt::DisplayObject& object) const;
    void saveScreenshot(const std::string& file) const; // writes a PNG file

private:
    void shutDownIfExiting();
    void touch(int finger, rt::TouchPhase phase, rt::Point point);

    bool isRunning_ = false;
};

} // namespace drive
