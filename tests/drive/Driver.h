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

// Why something could not be done, as a player would put it: "btnPlay is covered by dialog".
class Refusal : public std::runtime_error {
public:
    using runtime_error::runtime_error;
};

std::string className(const rt::DisplayObject& object); // without its namespace

// Plays the game as a person would, on stepped time and scripted devices. What a player could not do throws a Refusal. It takes
// the place of the program's frame loop, so there is one at a time.
class Driver {
public:
    Driver();
    ~Driver(); // ends the game, as quit() does
    Driver(const Driver&) = delete;

    // Set up before start().
    rt::App::Options options;
    std::function<void()> game;                      // puts the game on the stage; without one the runtime runs alone
    std::vector<std::function<void()>> preparations; // run once, when the stores can be opened and before the game begins
    rt::Network network = rt::Network::Loopback;
    rt::scripted::Set devices;

    void start();
    bool started() const { return started_; }
    void quit(); // the player closes the window
    void background();
    void foreground();
    void run(double seconds);
    void wait(double seconds); // real time and game time pass together, and nothing in flight is waited for
    void resize(int width, int height, double dpi = 0);
    void setNetwork(rt::Network network);
    void answerAlert(const std::string& button); // by its text or number, from 0

    // By screen point. A path of instance names, such as "dialog/btnClose", stands for the place where a player would touch it.
    rt::Point at(const std::string& path) const;
    void press(const std::string& path) { tap(at(path)); }
    void tap(rt::Point point);
    void swipe(rt::Point from, rt::Point to, double seconds = 0.2);
    void hold(rt::Point point); // until release()
    void release(rt::Point point);
    void pinch(rt::Point centre, double factor);
    void key(const std::string& name); // "back", "menu"

    rt::DisplayObject* find(const std::string& path) const; // the front-most of that name, seen or not
    std::string tree(const std::string& path = {}) const;
    std::string texts() const;
    std::string pathTo(const rt::DisplayObject& object) const; // the shortest by which press() reaches it, else "X Y"; or empty
    void shot(const std::string& file) const;                  // what the player sees, as PNG

private:
    void noticeEnd();
    void touch(int finger, rt::TouchPhase phase, rt::Point point);

    bool started_ = false;
};

} // namespace drive
