#pragma once

#include "runtime/anim/Time.h"
#include "runtime/data/Event.h"
#include "runtime/gpu/Renderer.h"

#include <memory>
#include <string>
#include <vector>

namespace rt {

class RunningGameSocket;
class Window;

// Runs the game: main loop, life cycle and keys.
class App : public EventDispatcher {
public:
    // Sent when the game starts or returns from the background. At the start, the event waits until there is a listener.
    static constexpr const char* ACTIVATE = "activate";
    // Sent when the game goes to the background, for example because its window was minimised. In the background, clocks and
    // drawing stop, but timers and requests continue.
    static constexpr const char* DEACTIVATE = "deactivate";
    // Sent just before the game ends. If the player closes the window, DEACTIVATE is sent first.
    static constexpr const char* EXITING = "exiting";
    static constexpr const char* KEY = "key"; // sent as a KeyEvent when the player presses a key for "back" or "menu"
    // Sent when the game starts, and when the player starts it again while it is running. The event waits until there is a
    // listener. data: list of the command-line arguments.
    static constexpr const char* LAUNCHED = "invoke";

    struct Options {
        std::string title;
        std::string storageFolder; // for the player's data; empty: the default folder, see userDataFolder()
        // The size with which the game starts: in points if the game has a window, otherwise in pixels. After start(), options()
        // returns the current size, always in pixels.
        int width = 540, height = 960;
        std::string icon; // window icon: a PNG file in the program's folder
        double dpi = 0;   // pixel density of the display; 0: ask the system
        Renderer::RenderMode renderMode = Renderer::RenderMode::Window;
        bool wallClockFollowsGameTime = false; // true: wallClock() follows game time, which advances only in step()
        std::uint64_t seed = 0;                // seed of the random number generators; 0: choose a random seed
        std::vector<std::string> arguments;
    };

    // Returns false if the window or the renderer cannot be created, or if the game is already running.
    bool start(const Options& options);
    // True if start() has passed the arguments to another process of the game.
    bool hasSentArgumentsToRunningGame() const { return hasSentArgumentsToRunningGame_; }
    int run();               // runs the game until it ends, then returns the exit code
    void exit(int code = 0); // ends the game at the end of the current game step
    bool isExiting() const { return exiting_; }
    const Options& options() const { return options_; }

    bool isInForeground() const { return inForeground_; } // false: the game is in the background
    // true if the game window has the keyboard focus. The game stays active without the focus, because its window may still be
    // visible.
    bool hasFocus() const { return hasFocus_; }
    // Stops per-frame listeners, clocks and drawing until startEngine() is called.
    void stopEngine();
    void startEngine();
    bool isEngineRunning() const { return engineRuns_; }
    void keepScreenOn(bool on);        // used while the game is loading
    void setRunsInBackground(bool on); // true: clocks and drawing continue while the game is in the background

    // Advances game time by `time` and handles, in this order: window events, finished requests and file writes, per-frame
    // listeners, the global clock, due timers. Draws nothing.
    void step(Ticks time = ticksPerGameStep);
    void stepAndDraw(Ticks time = ticksPerGameStep);
    // Runs game steps until no request or file write is pending.
    void runUntilIdle();
    // Runs game steps without delay for `seconds` of game time. Before each step, waits for all pending requests and file writes.
    void runFor(double seconds);
    // Most of the following functions handle an event of the window system. Tests call them to simulate such events.
    void goToBackground();
    void returnToForeground();
    void setFocus(bool on);
    void pressKey(const std::string& name); // name: "back" or "menu"
    void handleLaunch(const std::vector<std::string>& arguments);
    // `width` and `height` are in pixels. If `dpi` is 0, the pixel density stays as it is.
    void resize(int width, int height, double dpi = 0);
    void bringToFront(); // even if the window is minimised
    void close();        // called for the window's close button: sends DEACTIVATE, then ends the game
    // For tests: replaces the graphics context by a new one, as a mobile device may do at any time.
    void recreateGraphicsContext();

private:
    friend App& app();
    friend void shutDown();
    App();
    ~App() override;
    bool isGameActive() const { return engineRuns_ && (inForeground_ || runsInBackground_); }
    bool claimStorageFolder();
    bool startGraphics();
    void checkForSecondInstance();
    void sendPendingEvents();
    void runStep(Ticks time);
    void handleNewEvents();
    void stepInBackground(double realSeconds);
    void finishExit();
    void reset();

    std::unique_ptr<RunningGameSocket> runningGameSocket_;
    std::unique_ptr<Window> window_; // null if the game runs without a window
    Options options_;
    std::vector<Value> pendingLaunchArguments_; // data of the LAUNCHED events that are waiting for a listener
    bool started_ = false, inForeground_ = false, activationSent_ = false, runsInBackground_ = false, engineRuns_ = true;
    bool hasFocus_ = true; // true from the start, because without a window manager there are no focus events
    bool exiting_ = false, hasExited_ = false, hasSentArgumentsToRunningGame_ = false;
    int exitCode_ = 0;
};

class KeyEvent : public Event {
public:
    explicit KeyEvent(std::string name) : Event(App::KEY), name(std::move(name)) {}
    std::string name; // "back" or "menu"
    // Set to true by a listener that has handled the key. Otherwise, a mobile operating system closes the game.
    bool handled = false;
};

App& app();

// Shuts down all services of the runtime in a fixed order. Call it before the process ends, or before a test starts the app
// again.
void shutDown();

} // namespace rt
