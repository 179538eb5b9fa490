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
    // The game comes to the front. The first ACTIVATE event is sent as soon as there is a listener.
    static constexpr const char* ACTIVATE = "activate";
    // The game goes to the background. Frames, clocks and drawing stop; timers and requests continue.
    static constexpr const char* DEACTIVATE = "deactivate";
    static constexpr const char* EXITING = "exiting"; // the last event; if the player closes the window, DEACTIVATE comes first
    static constexpr const char* KEY = "key";         // KeyEvent
    // The game was started, or started again while it is running. The data is the list of command-line arguments. If there is no
    // listener yet, the event is sent as soon as there is one.
    static constexpr const char* INVOKE = "invoke";

    struct Options {
        std::string title;
        std::string storage;           // folder for the player's data; empty: the default folder, see userDataFolder()
        int width = 540, height = 960; // requested window size in points; start() replaces it by the actual size in pixels
        std::string icon;              // a PNG file in the program's folder
        double dpi = 0;                // 0: ask the system
        Renderer::Mode mode = Renderer::Mode::Window;
        bool stepped = false;   // true: game time and wall clock advance only in step()
        std::uint64_t seed = 0; // 0: from the system's entropy
        std::vector<std::string> arguments;
    };

    // Returns false if nothing can be displayed, or if the game is already running. A running game comes to the front and
    // receives the arguments, see handedOver().
    bool start(const Options& options);
    bool handedOver() const { return handedOver_; } // true if start() has passed the arguments to the running game
    int run();                                      // returns the exit code when the game ends
    void exit(int code = 0);                        // ends the game after the current frame
    bool exiting() const { return exiting_; }
    const Options& options() const { return options_; }

    bool active() const { return active_; }
    bool hasFocus() const { return hasFocus_; } // false: another window has the focus; the game's window may still be visible
    // Stops frames, clocks and drawing until startEngine(). The game calls it when it goes to the background.
    void stopEngine();
    void startEngine();
    bool engineRuns() const { return engineRuns_; }
    void keepAwake(bool on);       // true: no screen saver; used while loading and playing
    void runInBackground(bool on); // true: frames continue while the game is in the background

    // Runs one frame that advances the game by `time`, and draws it if `draw` is true. run() calls it; tests and the test driver
    // call it directly.
    void step(bool draw = false, Ticks time = ticksPerFrame);
    // Runs frames until no request or file write is pending.
    void settle();
    // Runs frames without delay until `seconds` of game time have passed. Waits for pending requests and file writes before each
    // frame; game time does not advance while it waits.
    void pass(double seconds);
    // Events of the window system. Window calls these functions; tests call them to simulate an event.
    void background();
    void foreground();
    void focus(bool on);
    void key(const std::string& name); // "back", "menu"
    void invoke(const std::vector<std::string>& arguments);
    void resize(int width, int height, double dpi = 0);
    void toFront();     // brings the window to the front, even if it is minimised
    void close();       // the window's close button: sends DEACTIVATE, then ends the game
    void loseContext(); // replaces the graphics context by a new one, as a mobile device may do at any time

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
    std::unique_ptr<Window> window_; // null if the game runs without a window
    Options options_;
    std::vector<Value> invocations_; // arguments of INVOKE events that had no listener yet
    bool started_ = false, active_ = false, activationTold_ = false, inBackground_ = false, engineRuns_ = true;
    bool hasFocus_ = true; // true from the start, because without a window manager there are no focus events
    bool exiting_ = false, left_ = false, handedOver_ = false;
    int exitCode_ = 0;
};

class KeyEvent : public Event {
public:
    explicit KeyEvent(std::string name) : Event(App::KEY), name(std::move(name)) {}
    std::string name;     // "back", "menu"
    bool handled = false; // set it to true to prevent the system's default action; desktop systems have no default action
};

App& app();

// Shuts down all services of the runtime in a fixed order. Call it before the process ends, or before a test starts the app
// again.
void shutDown();

} // namespace rt
