#include "runtime/app/App.h"

#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "runtime/app/RunningGameSocket.h"
#include "runtime/app/Window.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Log.h"
#include "runtime/data/Mailbox.h"
#include "runtime/data/Random.h"
#include "runtime/device/Device.h"
#include "runtime/display/Stage.h"
#include "runtime/net/Http.h"
#include "runtime/sound/Sound.h"
#include "runtime/store/DataStores.h"
#include "runtime/store/Files.h"

#include <SDL.h>
#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <optional>
#include <random>
#include <thread>

namespace rt {
namespace {

// A clock that continues while the device sleeps, because the player's lives refill and special offers end during that time too.
struct RealClock {
    using duration = std::chrono::nanoseconds;
    using rep = duration::rep;
    using period = duration::period;
    using time_point = std::chrono::time_point<RealClock>;
    static constexpr bool is_steady = true;
    static time_point now() {
        timespec time{};
        clock_gettime(CLOCK_BOOTTIME, &time);
        return time_point(std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec));
    }
};
using RealSeconds = std::chrono::duration<double>;

constexpr RealSeconds stepDuration{1.0 / 60};
// A step may run up to this much too early, so that a 60 Hz display gets one step per frame.
constexpr RealSeconds allowedEarliness = 0.15 * stepDuration;
// After the device has slept, game time advances by at most this many seconds. Otherwise, repeating timers would have too many
// missed calls to catch up on.
constexpr double maxAdvanceAfterSleep = 31 * 86'400;
// A new process of the game waits up to this many seconds for an earlier process to end and release the player's folder.
constexpr double maxWaitForFolder = 30;
constexpr int maxStepsAtOnce = 4; // if more steps are due, the game slows down instead of jumping ahead
// If more than this many seconds have passed since the last step, the device was asleep or the process was stopped.
constexpr double sleepThreshold = 10;
// A buffer swap that takes longer than this shows that the window is not visible: Xwayland then accepts only one frame per
// second.
constexpr RealSeconds slowSwapThreshold{0.5};
constexpr double secondsUntilIdle = 300; // seconds without a window event until the game draws fewer frames
// While the game is idle, it draws only one frame in this many game steps, to save power.
constexpr int idleFrameInterval = 6;

// Delivers the results of requests and file writes until none is pending, or until the deadline. Game time does not advance.
void deliverResultsUntil(RealClock::time_point deadline) {
    steps::beginStep(0);
    for (auto now = RealClock::now(); mailbox::hasPendingMessages() && now < deadline; now = RealClock::now()) {
        mailbox::awaitNextResult(RealSeconds(deadline - now).count());
        mailbox::deliverMessages();
    }
    steps::endStep();
}

// Delivers results while waiting for the next game step, because a callback often starts the next request. Otherwise, each
// request would take at least one step.
void waitForStepAt(RealClock::time_point nextStep) {
    deliverResultsUntil(nextStep);
    std::this_thread::sleep_until(nextStep);
}

// Waits for all pending requests and file writes, and delivers their results. There is no time limit, so that tests also pass on
// a busy machine.
void deliverAllResults() {
    steps::beginStep(0);
    while (mailbox::hasPendingMessages()) {
        mailbox::awaitAllResults();
        mailbox::deliverMessages(); // the callbacks may start new requests
    }
    steps::endStep();
}

// Called when much time has passed since the last game step, because the device was asleep or the process was stopped. `time` is
// the length of this pause. The window system does not report such a pause. So this function tells the game that it was in the
// background.
void catchUpAfterSleep(Ticks time) {
    // Send the game to the background before the game time advances, because the game was in the background for all of `time`.
    const bool wasInForeground = app().isInForeground();
    app().goToBackground();

    // Run one game step as in the background: timers fire, but animations stand still.
    steps::beginStep(time);
    mailbox::deliverMessages(); // results of requests and file writes
    timers().fireDue();
    steps::endStep();

    // Now the pause is over.
    if (wasInForeground && !app().isExiting()) app().returnToForeground();
}

RealClock::time_point fromNow(double realSeconds) {
    return RealClock::now() + std::chrono::duration_cast<RealClock::duration>(RealSeconds(realSeconds));
}

// Called by the main loop after the game steps. Draws the stage, which contains everything that the player sees, if anything has
// changed. Returns how long it took to show the new frame; 0: nothing was drawn. `window` is null if the game runs without
// a window.
RealSeconds drawAndMeasureSwap(Window* window) {
    RealSeconds swapTime{0};
    const bool windowLostContents = window && window->takeRedrawRequest(); // for example because another window covered it
    runGuarded("drawing", [&] {
        // Draw into memory. Nothing appears in the window yet.
        const bool hasNewFrame = renderer().drawIfChanged(stage());
        if (!hasNewFrame && !windowLostContents) return;

        // Show the frame in the window, and measure how long this takes.
        const auto swapStart = RealClock::now();
        renderer().present();
        swapTime = RealClock::now() - swapStart;
    });
    return swapTime;
}

std::uint64_t randomSeed() {
    std::random_device device; // gives 32 random bits per call
    return device() | std::uint64_t(device()) << 32;
}

Value listOf(const std::vector<std::string>& texts) {
    Value list = Value::list();
    for (const std::string& text : texts) list.push(text);
    return list;
}

} // namespace

App::App() = default;
App::~App() = default;

App& app() {
    static App only;
    return only;
}

// Called when the program starts. Opens the window and prepares everything for the main loop. Returns false if the game cannot
// start, or if it is already running.
bool App::start(const Options& options) {
    options_ = options;

    // Reserve the folder with the player's data. If the game is already running, this fails, and this process ends without
    // opening a window.
    if (!options.storageFolder.empty()) setStorageFolder(options.storageFolder);
    if (!claimStorageFolder()) return false;

    // In tests, an hour of game time can pass within seconds. The date and time of day then also advance by an hour.
    steps::makeWallClockFollowGameTime(options.wallClockFollowsGameTime);
    seedRandom(options.seed ? options.seed : randomSeed());

    // Open the window. It stays hidden until it has its icon. Then store its real size, which may differ from the requested size.
    if (!startGraphics()) return false;
    if (window_) { // null if the game runs without a window
        if (!options.icon.empty()) {
            const auto icon = decodePicture(programFiles().read(options.icon).value_or(""));
            if (icon) window_->setIcon(*icon);
        }
        window_->show();
        options_.width = window_->pixelWidth();
        options_.height = window_->pixelHeight();
        if (options_.dpi == 0) options_.dpi = window_->dpi();
    }
    stage().resize(options_.width, options_.height); // the stage contains everything that the player sees

    // Keep the command-line arguments. The game gets them with the event LAUNCHED, as soon as it listens for this event.
    pendingLaunchArguments_ = {listOf(options.arguments)};
    started_ = inForeground_ = true;
    return true;
}

// Called when the program starts. Opens the window and starts the renderer, which draws with OpenGL. If the graphics card is too
// old or its driver is missing, the processor draws instead of the graphics card.
bool App::startGraphics() {
    // Some tests run without a window.
    if (options_.renderMode != Renderer::RenderMode::Window) return startRenderer(options_.renderMode);

    // Try it with the graphics card.
    const auto openWindow = [this] {
        window_ = std::make_unique<Window>(options_.title, options_.width, options_.height);
        return *window_ && startRenderer(options_.renderMode, window_->sdlWindow());
    };
    if (openWindow()) return true;
    if (!window_->hasDisplay()) return false; // there is no screen, so software rendering would not help

    // Prepare a second attempt, with software rendering.
    log::warn("Falling back to software rendering, which may be slow");
    window_.reset();                                // otherwise, SDL would not load OpenGL again
    SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1"); // EGL also works if the X server has no OpenGL

    // OpenGL reads this environment variable when the window opens. Remember the old value.
    constexpr const char* variable = "LIBGL_ALWAYS_SOFTWARE";
    constexpr int overwrite = 1;
    std::optional<std::string> oldValue;
    if (const char* const value = std::getenv(variable)) oldValue = value;
    setenv(variable, "1", overwrite);
    const bool isOpen = openWindow();

    // Restore the environment variable. Otherwise, a browser that the game starts would use software rendering too.
    if (oldValue)
        setenv(variable, oldValue->c_str(), overwrite);
    else
        unsetenv(variable);
    return isOpen;
}

// Called when the program starts. Reserves the folder with the player's data for this process, so that two processes never change
// the same data. If the game is already running, sends the command-line arguments to the running process and returns false.
bool App::claimStorageFolder() {
    // Repeat these steps until one of them succeeds, because an earlier process may just be ending.
    const auto deadline = fromNow(maxWaitForFolder);
    for (;;) {
        // First try to send the arguments to a running game. lockStorage() alone is not enough, because it cannot always detect a
        // game that runs in a sandbox.
        hasSentArgumentsToRunningGame_ = RunningGameSocket::sendArguments(storage().rootFolder(), options_.arguments);
        if (hasSentArgumentsToRunningGame_) {
            log::info("The game is already running. To see recent changes, close it and start it again");
            return false;
        }

        // No running game has answered. So try to reserve the folder.
        if (lockStorage()) break;

        // Another process uses the folder, but does not answer. Wait a moment, but not for ever.
        if (RealClock::now() >= deadline) {
            log::error("The game is already running with the player's folder {}, but does not respond", storage().rootFolder());
            return false;
        }
        std::this_thread::sleep_for(stepDuration);
    }

    // From now on, receive the arguments of processes that start later.
    runningGameSocket_ = std::make_unique<RunningGameSocket>(storage().rootFolder());
    return true;
}

// Called in every game step. If the player starts the game again while it is running, the second process sends its command-line
// arguments to this process. This function receives them, and brings the existing window to the front.
void App::checkForSecondInstance() {
    // Do not answer while this process is ending. The second process then waits for the end, and runs the game itself.
    if (!runningGameSocket_ || exiting_) return;

    while (const auto arguments = runningGameSocket_->receiveArguments()) {
        bringToFront();
        handleLaunch(*arguments);
    }
}

void App::bringToFront() {
    if (window_) window_->bringToFront();
}

// Sends the events for which there was no listener when they happened.
void App::sendPendingEvents() {
    if (!pendingLaunchArguments_.empty() && hasListener(LAUNCHED))
        for (Value& arguments : std::exchange(pendingLaunchArguments_, {})) dispatch(LAUNCHED, std::move(arguments));
    if (inForeground_ && !activationSent_ && hasListener(ACTIVATE)) {
        activationSent_ = true;
        dispatch(ACTIVATE);
    }
}

// Runs one game step, in which the game time advances by `time`. The main loop normally calls this function 60 times per
// second. Tests call it too.
void App::step(Ticks time) {
    assert(steps::currentStepNumber() == 0 && "step() was called during a step");
    if (hasExited_) return;

    // Normally, only a sixtieth of a second has passed. If many seconds have passed, the device was asleep.
    const bool hasSlept = time > ticks(sleepThreshold);
    if (hasSlept) {
        catchUpAfterSleep(time); // must come first, because runStep() handles window events that arrived during the sleep
        runStep(0);              // 0, because catchUpAfterSleep() has already advanced the game time
    } else {
        runStep(time);
    }
}

// Runs one game step: handles everything that has happened since the last step, and then moves the animations on by `time`. The
// game normally runs 60 steps per second.
void App::runStep(Ticks time) {
    steps::beginStep(time);

    // Move the animations on, but not if `time` has passed during a pause, or if the game is paused now.
    const bool wasPaused = !isGameActive();
    handleNewEvents(); // can begin or end a pause, for example when the player minimises the window
    const bool isPaused = !isGameActive();
    if (!wasPaused && !isPaused) {
        runGuarded("frame", [] { stage().sendFrameEvents(); });
        clock().advance(time);
    }

    // The timers come after the animations, so that an animation of 0.5 s ends before a timer of 500 ms fires.
    timers().fireDue();

    // End the step.
    if (exiting_) finishExit();
    steps::endStep();
    freeUnusedObjects(); // frees the objects that were disposed of in this step
}

// Tells the game what has happened since the last step, for example that the player has touched the screen.
void App::handleNewEvents() {
    if (window_) window_->handleEvents(*this);
    checkForSecondInstance();   // the player has started the game a second time
    sendPendingEvents();        // earlier events that had no listener yet
    mailbox::deliverMessages(); // results of requests and file writes
}

// For tests that check what the player sees. Runs one game step and then draws a frame. The main loop does not use this function.
void App::stepAndDraw(Ticks time) {
    if (hasExited_) return;
    step(time);

    // Do not draw while the game is paused, for example because its window is minimised. The step above may have paused the game.
    if (!isGameActive()) return;
    runGuarded("drawing", [] {
        renderer().draw(stage());
        renderer().present(); // shows the frame in the window
    });
}

// Advances the game in fixed steps of 1/60 s.
int App::run() {
    auto lastTime = RealClock::now();
    RealSeconds overdue{0};          // real time for which no game step has run yet
    RealSeconds missedDuringSwap{0}; // like `overdue`, but only added to `overdue` step by step
    const auto isStepDue = [&overdue] { return overdue >= stepDuration - allowedEarliness; };
    unsigned idleFrames = 0;
    while (!hasExited_) {
        const auto now = RealClock::now();
        const RealSeconds passed = now - lastTime;
        lastTime = now;
        const bool hasSlept = passed.count() > sleepThreshold;
        if (!isGameActive() || hasSlept) {
            overdue = missedDuringSwap = RealSeconds{0};
            // Measures how long stepInBackground() takes. The steady clock does not count the time while the device sleeps.
            const auto start = std::chrono::steady_clock::now();
            stepInBackground(passed.count());
            // stepInBackground() may take long, because the game may save to a slow disk. Do not mistake this time for sleep of
            // the device.
            if (isGameActive()) lastTime += std::chrono::steady_clock::now() - start;
            continue;
        }
        overdue += passed;
        if (!isStepDue()) {
            waitForStepAt(fromNow((stepDuration - overdue).count()));
            continue;
        }
        overdue = std::min(overdue, maxStepsAtOnce * stepDuration);
        for (; isStepDue() && !hasExited_; overdue -= stepDuration) step();
        if (hasExited_ || !isGameActive()) continue;
        if (missedDuringSwap >= stepDuration) {
            // Run all missed steps before the next buffer swap. Between the steps, pass the results of HTTP requests to their
            // callbacks. While the window has the keyboard focus, wait only briefly for these results, so that the next frame is
            // not delayed.
            missedDuringSwap -= stepDuration;
            overdue += stepDuration;
            const RealSeconds maxWait = hasFocus_ ? stepDuration / 8 : stepDuration;
            deliverResultsUntil(fromNow(maxWait.count()));
            continue;
        }
        const bool isIdle = window_ && window_->secondsSinceEvent() > secondsUntilIdle;
        if (isIdle) ++idleFrames;
        if (isIdle && idleFrames % idleFrameInterval != 0) continue;
        const RealSeconds swapTime = drawAndMeasureSwap(window_.get());
        // The loop runs at most `maxStepsAtOnce` steps for the time of the swap. After a slow swap, remember the other steps.
        if (swapTime > slowSwapThreshold) missedDuringSwap = swapTime - maxStepsAtOnce * stepDuration;
    }
    return exitCode_;
}

// Called by the main loop while the game is in the background, and after the device was asleep. Runs a single game step for all
// the time that has passed. Then waits, so that the game uses little power in the background.
void App::stepInBackground(double realSeconds) {
    step(ticks(std::min(realSeconds, maxAdvanceAfterSleep)));
    if (isGameActive() || hasExited_) return; // the game has returned to the foreground, or has ended

    // Wait until the next timer is due. A window event ends the wait earlier, but the result of a request does not. So wait only
    // briefly while a result is expected.
    const double maxWait = mailbox::hasPendingMessages() ? 10 : 100; // milliseconds
    const double wait = std::min(timers().millisecondsUntilNext(), maxWait);
    if (window_)
        window_->waitForEvent(wait);
    else
        std::this_thread::sleep_for(std::chrono::duration<double, std::milli>(wait));
}

void App::runUntilIdle() {
    do {
        deliverAllResults();
        step(); // this step may start new requests
    } while (mailbox::hasPendingMessages());
}

void App::runFor(double seconds) {
    for (Ticks remaining = ticks(seconds); remaining > 0 && !hasExited_; remaining -= ticksPerGameStep) {
        deliverAllResults();
        step(std::min(remaining, ticksPerGameStep));
    }
}

void App::exit(int code) {
    exiting_ = true;
    exitCode_ = code;
}

void App::finishExit() {
    hasExited_ = true;
    dispatch(EXITING);
}

void App::recreateGraphicsContext() { renderer().recreateGraphicsContext(); }
void App::stopEngine() { engineRuns_ = false; }
void App::startEngine() { engineRuns_ = true; }
void App::setRunsInBackground(bool on) { runsInBackground_ = on; }

// If `on` is true, the screen does not turn off while the player does nothing. The game uses this while it is loading.
void App::keepScreenOn(bool on) {
    if (!window_) return;
    if (on)
        SDL_DisableScreenSaver();
    else
        SDL_EnableScreenSaver();
}

void App::goToBackground() {
    if (!inForeground_) return;
    stage().cancelTouches();
    inForeground_ = false;
    dispatch(DEACTIVATE);
}

void App::returnToForeground() {
    if (inForeground_ || !started_) return;
    inForeground_ = activationSent_ = true;
    dispatch(ACTIVATE);
}

void App::setFocus(bool on) {
    if (!on) stage().cancelTouches();
    hasFocus_ = on;
}

void App::pressKey(const std::string& name) {
    if (inForeground_) dispatch(KeyEvent(name));
}

void App::handleLaunch(const std::vector<std::string>& arguments) {
    pendingLaunchArguments_.push_back(listOf(arguments));
    sendPendingEvents();
}

// Called when the window has got another size. Tests also call this function, to give the window another size.
void App::resize(int width, int height, double dpi) {
    if (width < 1 || height < 1) return;
    options_.width = width;
    options_.height = height;
    if (dpi > 0) options_.dpi = dpi;
    if (window_ && (window_->pixelWidth() != width || window_->pixelHeight() != height)) window_->setPixelSize(width, height);
    stage().resize(width, height);
}

void App::close() {
    goToBackground();
    exit();
}

// Called before the program ends. Tests also call this function before they start the game again in the same process. Ends the
// callbacks first, then the display objects that the callbacks use, and then the services that both use.
void shutDown() {
    App& ending = app();
    if (ending.window_) ending.window_->hide(); // hide the window first, because the shutdown may take long on a busy disk

    // Drop all callbacks.
    ending.removeAllListeners();
    timers().clear();
    clock().removeAll(); // the animations
    endHttp();           // cancels all requests
    finishFileWrites();  // waits until all files are written
    mailbox::clear();    // drops the results of the requests and file writes that have just ended

    // Destroy all display objects.
    closeAlertsAndNotifications(); // closes the message boxes
    stage().clear();               // the stage contains everything that the player sees
    freeUnusedObjects();           // frees the memory of these objects

    // End the services.
    closeDataStores(); // the database with the player's data
    stopRenderer();
    ending.window_.reset(); // after the renderer, which draws into the window
    ending.runningGameSocket_.reset();
    const bool hasSoundEnded = tryToEndSound();
    if (hasSoundEnded) SDL_Quit(); // if the sound device hangs, SDL_Quit() would hang too
    setErrorHandler({});           // last, so that errors during the shutdown are still reported
    ending.reset();                // for tests, which start the app again in the same process
}

void App::reset() {
    options_ = {};
    pendingLaunchArguments_.clear();
    started_ = inForeground_ = activationSent_ = runsInBackground_ = exiting_ = hasExited_ = hasSentArgumentsToRunningGame_ =
        false;
    engineRuns_ = hasFocus_ = true;
    exitCode_ = 0;
}

} // namespace rt
