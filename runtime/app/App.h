#pragma once

#include "runtime/anim/Time.h"
#include "runtime/data/Event.h"
#include "runtime/gpu/Renderer.h"

#include <memory>
#include <string>
#include <vector>

namespace rt {

class Doorbell;
class Window;

// Life cycle, keys and the frame loop. Order of a frame: platform events, finished requests and file writes, per-frame listeners,
// the global clock, due timers, drawing.
class App : public Dispatcher {
public:
    static constexpr const char* ACTIVATE = "activate"; // to the front; the first one waits until somebody listens
    static constexpr const char* DEACTIVATE =
        "deactivate"; // to the background: no frames, no clocks, no drawing; timers and requests go on
    static constexpr const char* EXITING = "exiting"; // the last event; a closed window sends DEACTIVATE before
    static constexpr const char* KEY = "key";         // KeyEvent
    static constexpr const char* INVOKE =
        "invoke"; // data: list of arguments, at the start and when the game is started once more; waits for a listener

    struct Options {
        std::string title;
        std::string storage;           // the player's folder; none: the one named after the program
        int width = 540, height = 960; // of the window, less on a small display; a device has its own
        std::string icon;              // a PNG file beside the program
        double dpi = 0;                // 0: ask the system
        Renderer::Mode mode = Renderer::Mode::Window;
        bool stepped = false;   // time stands still but for step()
        std::uint64_t seed = 0; // 0: from the system's entropy
        std::vector<std::string> arguments;
    };

    // False when nothing can be shown, or when the game runs already: then that one has come to the front and taken the
    // arguments.
    bool start(const Options& options);
    bool handedOver() const { return handedOver_; } // to the game that runs already
    int run();                                      // until the game exits
    void exit(int code = 0);                        // after this frame
    bool exiting() const { return exiting_; }
    const Options& options() const { return options_; }

    bool active() const { return active_; }
    bool hasFocus() const { return hasFocus_; } // else the player is busy in another window, with this one still in sight
    void stopEngine(); // no clocks and no drawing until startEngine(); the game does this in the background
    void startEngine();
    bool engineRuns() const { return engineRuns_; }
    void keepAwake(bool on);       // while loading and playing
    void runInBackground(bool on); // frames go on while the game is in the background

    // One frame of `time`, as the loop does it. Tests and the driver call it; `draw` false leaves out the drawing.
    void step(bool draw = false, Ticks time = ticksPerFrame);
    // Steps until nothing is in flight (requests, file writes).
    void settle();
    // Steps through game time as fast as the machine can; what is in flight arrives without any of it passing.
    void pass(double seconds);
    // What the window system would tell.
    void background();
    void foreground();
    void focus(bool on);
    void key(const std::string& name); // "back", "menu"
    void invoke(const std::vector<std::string>& arguments);
    void resize(int width, int height, double dpi = 0);
    void toFront();     // the window, also from the task bar
    void close();       // the window's button: to the background, then exit
    void loseContext(); // the graphics context goes and comes back, as on a device

private:
    friend App& app();
    friend void shutDown();
    App();
    ~App() override;
    bool framesGo() const { return engineRuns_ && (active_ || inBackground_); }
    bool claimFolder();
    bool startGraphics();
    void answerDoor();
    void tellWaiting();
    void stepInBackground(double realSeconds);
    void leave();
    void reset();

    std::unique_ptr<Doorbell> doorbell_;
    std::unique_ptr<Window> window_; // none off-screen
    Options options_;
    std::vector<Value> invocations_; // not yet told
    bool started_ = false, active_ = false, activationTold_ = false, inBackground_ = false, engineRuns_ = true;
    bool hasFocus_ = true; // a system without a window manager never tells
    bool exiting_ = false, left_ = false, handedOver_ = false;
    int exitCode_ = 0;
};

class KeyEvent : public Event {
public:
    explicit KeyEvent(std::string name) : Event(App::KEY), name(std::move(name)) {}
    std::string name;     // "back", "menu"
    bool handled = false; // set it, or the system's own behaviour follows; a desktop has none
};

App& app();

// Ends every service of the runtime in a known order. The program calls it before main returns; a test that starts over does too.
void shutDown();

} // namespace rt
