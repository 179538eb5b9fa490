#include "runtime/app/App.h"

#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "runtime/app/Doorbell.h"
#include "runtime/app/Window.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Log.h"
#include "runtime/data/Mailbox.h"
#include "runtime/data/Random.h"
#include "runtime/device/Device.h"
#include "runtime/display/Stage.h"
#include "runtime/net/Http.h"
#include "runtime/sound/Sound.h"
#include "runtime/store/Files.h"
#include "runtime/store/Stores.h"

#include <SDL.h>
#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <random>
#include <thread>

namespace rt {
namespace {

// Goes on while the device sleeps: lives come back and offers end in that time too.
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
using Real = std::chrono::duration<double>;

constexpr Real frame{1.0 / 60};
constexpr Real early = 0.15 * frame;
constexpr double longestAbsence = 31 * 86'400; // seconds; every timer makes up for what it has missed
constexpr double longestEnding = 30;           // seconds, on a busy disk
constexpr int mostStepsAtOnce = 4;             // a slow machine plays on slower than that rather than jumping
constexpr double longestStep = 10;             // seconds; in a longer one the device slept, or the game was halted
constexpr Real slowestPicture{0.5};            // Xwayland takes one a second from a window that is out of sight
constexpr double idleAfter = 300;              // seconds without a window event until the game draws fewer frames
constexpr int stepsPerIdleFrame = 6;           // 10 frames a second save power, or CPU time on a server with many players

// What is under way arrives, with all that its callbacks ask for in turn, while no game time passes.
void arriveUntil(RealClock::time_point latest) {
    steps::begin(0);
    for (auto now = RealClock::now(); mailbox::waiting() && now < latest; now = RealClock::now()) {
        mailbox::awaitNext(Real(latest - now).count());
        mailbox::deliver();
    }
    steps::end();
}

// However long that takes: a driven game must not depend on how busy the machine is.
void arriveAll() {
    steps::begin(0);
    for (; mailbox::waiting(); mailbox::deliver()) mailbox::awaitAll();
    steps::end();
}

// For the game the player was away, which no window system tells. What the window has to tell of that time comes after it.
void sleepFor(Ticks time) {
    const bool wasInFront = app().active();
    app().background();
    steps::begin(time);
    mailbox::deliver();
    timers().fireDue();
    steps::end();
    if (wasInFront && !app().exiting()) app().foreground();
}

RealClock::time_point in(double realSeconds) {
    return RealClock::now() + std::chrono::duration_cast<RealClock::duration>(Real(realSeconds));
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

bool App::start(const Options& options) {
    options_ = options;
    if (!options.storage.empty()) setStorageFolder(options.storage);
    if (!claimFolder()) return false;
    steps::driveWallClock(options.stepped);
    seedRandom(options.seed ? options.seed : std::random_device{}() | std::uint64_t(std::random_device{}()) << 32);
    if (!startGraphics()) return false;
    if (window_) {
        if (const auto icon = options.icon.empty() ? std::nullopt : decodePicture(bundle().read(options.icon).value_or("")))
            window_->setIcon(*icon);
        window_->show();
        options_.width = window_->pixelWidth();
        options_.height = window_->pixelHeight();
        if (options_.dpi == 0) options_.dpi = window_->dpi();
    }
    stage().resize(options_.width, options_.height);
    invocations_ = {listOf(options.arguments)};
    started_ = active_ = true;
    return true;
}

// An old graphics card, or one without its driver, does not know what the game draws with. The processor does.
bool App::startGraphics() {
    if (options_.mode != Renderer::Mode::Window) return startRenderer(options_.mode);
    const auto open = [this] {
        window_ = std::make_unique<Window>(options_.title, options_.width, options_.height);
        return *window_ && startRenderer(options_.mode, window_->handle());
    };
    if (open()) return true;
    if (!window_->hasDisplay()) return false;
    log::warn("The game is drawn without the graphics card, which may be slow");
    window_.reset();                                // the library looks for its drivers only when the last one has gone
    SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1"); // also where the display itself has no OpenGL
    // Read while the display is opened. A browser that the game starts later keeps the player's own choice.
    constexpr const char* choice = "LIBGL_ALWAYS_SOFTWARE";
    const char* const set = std::getenv(choice);
    const std::string players = set ? set : "";
    setenv(choice, "1", 1);
    const bool opened = open();
    set ? setenv(choice, players.c_str(), 1) : unsetenv(choice);
    return opened;
}

// A game that has the folder answers, or it is just ending and leaves the folder to this one. It is asked first: where the folder
// keeps no locks, a sandbox with a network of its own would hide the claim.
bool App::claimFolder() {
    for (const auto latest = in(longestEnding);; std::this_thread::sleep_for(frame)) {
        handedOver_ = Doorbell::ring(storage().root(), options_.arguments);
        if (handedOver_) {
            log::info("The game is still open; close it first to see what has changed since its start");
            return false;
        }
        if (claimStorage()) break;
        if (RealClock::now() < latest) continue;
        log::error("The game is running already, with the player's folder {}, and does not answer", storage().root());
        return false;
    }
    doorbell_ = std::make_unique<Doorbell>(storage().root());
    return true;
}

void App::answerDoor() {
    if (!doorbell_ || exiting_) return; // who rings now goes on as soon as this run has ended
    while (const auto arguments = doorbell_->answer()) {
        toFront();
        invoke(*arguments);
    }
}

void App::toFront() {
    if (window_) window_->toFront();
}

void App::tellWaiting() {
    if (!invocations_.empty() && hears(INVOKE))
        for (Value& arguments : std::exchange(invocations_, {})) dispatch(INVOKE, std::move(arguments));
    if (active_ && !activationTold_ && hears(ACTIVATE)) {
        activationTold_ = true;
        dispatch(ACTIVATE);
    }
}

void App::step(bool drawn, Ticks time) {
    assert(steps::current() == 0 && "a step within a step");
    if (left_) return;
    if (time > ticks(longestStep)) sleepFor(std::exchange(time, 0));
    steps::begin(time);
    // Frames begin with the step after the return: this one holds the time that was spent away.
    const bool wentOn = framesGo();
    if (window_) window_->pump(*this);
    answerDoor();
    tellWaiting();
    mailbox::deliver();
    if (wentOn && framesGo()) {
        guarded("frame", [] { stage().sendFrame(); });
        clock().advance(time);
    }
    timers().fireDue();
    if (exiting_) leave();
    steps::end();
    releaseNow();
    if (!drawn || !framesGo()) return;
    guarded("drawing", [] {
        renderer().draw(stage());
        renderer().present();
    });
}

// Real time is cut into steps of a sixtieth. A step may come a little early, so that a monitor of about sixty pictures a second
// gets one for each, however its pictures are spaced; what a slow machine could not keep up with is dropped. What it has spent
// waiting until somebody takes a picture is made up.
int App::run() {
    auto last = RealClock::now();
    Real owed{0}, unseen{0};
    unsigned idleSteps = 0;
    while (!left_) {
        const auto begin = RealClock::now();
        const Real passed = begin - std::exchange(last, begin);
        if (!framesGo() || passed.count() > longestStep) {
            owed = unseen = Real{0};
            const auto awake = std::chrono::steady_clock::now(); // which stands still while the device sleeps
            stepInBackground(passed.count());
            // The game saves when it goes and when it returns. However long a hanging disk takes for that, it is no further
            // absence.
            if (framesGo()) last += std::chrono::steady_clock::now() - awake;
            continue;
        }
        owed += passed;
        if (owed < frame - early) {
            // Or a chain of requests would take a frame for each. One that is slow holds up no other.
            const auto next = in((frame - owed).count());
            arriveUntil(next);
            std::this_thread::sleep_until(next);
            continue;
        }
        owed = std::min(owed, mostStepsAtOnce * frame);
        for (; owed >= frame - early && !left_; owed -= frame) step(false);
        if (left_ || !framesGo()) continue;
        if (unseen >= frame) { // before the next picture, or a chain of requests would take one for each
            unseen -= frame;
            owed += frame;
            arriveUntil(in(frame.count() / (hasFocus_ ? 8 : 1))); // in front, a slow request must not delay frames
            continue;
        }
        if (window_ && window_->secondsSinceEvent() > idleAfter && ++idleSteps % stepsPerIdleFrame != 0) continue;
        const bool uncovered = window_ && window_->takeUncovered();
        guarded("drawing", [&] {
            if (!renderer().drawIfChanged(stage()) && !uncovered) return;
            const auto drawn = RealClock::now();
            renderer().present();
            const Real taken = RealClock::now() - drawn;
            if (taken > slowestPicture) unseen = taken - mostStepsAtOnce * frame; // those come in any case
        });
    }
    return exitCode_;
}

void App::stepInBackground(double realSeconds) {
    step(false, ticks(std::min(realSeconds, longestAbsence)));
    if (framesGo() || left_) return;
    const double rest = std::min(timers().untilNext(), mailbox::waiting() ? 10.0 : 100.0);
    if (window_)
        window_->await(rest);
    else
        std::this_thread::sleep_for(std::chrono::duration<double, std::milli>(rest));
}

void App::settle() {
    do {
        arriveAll();
        step(); // which may ask for more
    } while (mailbox::waiting());
}

void App::pass(double seconds) {
    for (Ticks left = ticks(seconds); left > 0 && !left_; left -= ticksPerFrame) {
        arriveAll();
        step(false, std::min(left, ticksPerFrame));
    }
}

void App::exit(int code) {
    exiting_ = true;
    exitCode_ = code;
}

void App::leave() {
    left_ = true;
    dispatch(EXITING);
}

void App::stopEngine() { engineRuns_ = false; }
void App::startEngine() { engineRuns_ = true; }
void App::runInBackground(bool on) { inBackground_ = on; }

void App::keepAwake(bool on) {
    if (!window_) return;
    if (on)
        SDL_DisableScreenSaver();
    else
        SDL_EnableScreenSaver();
}

void App::background() {
    if (!active_) return;
    stage().cancelTouches();
    active_ = false;
    dispatch(DEACTIVATE);
}

void App::foreground() {
    if (active_ || !started_) return;
    active_ = activationTold_ = true;
    dispatch(ACTIVATE);
}

void App::focus(bool on) {
    if (!on) stage().cancelTouches();
    hasFocus_ = on;
}

void App::key(const std::string& name) {
    if (active_) dispatch(KeyEvent(name));
}

void App::invoke(const std::vector<std::string>& arguments) {
    invocations_.push_back(listOf(arguments));
    tellWaiting();
}

void App::resize(int width, int height, double dpi) {
    if (width < 1 || height < 1) return;
    options_.width = width;
    options_.height = height;
    if (dpi > 0) options_.dpi = dpi;
    if (window_ && (window_->pixelWidth() != width || window_->pixelHeight() != height)) window_->setPixelSize(width, height);
    stage().resize(width, height);
}

void App::close() {
    background();
    exit();
}

void App::loseContext() { renderer().loseContext(); }

// Calls that are still to come go first, then what they could have called, the picture last.
void shutDown() {
    App& ending = app();
    if (ending.window_) ending.window_->hide(); // a busy disk takes its time
    ending.offAll();
    timers().clear();
    clock().purge();
    endHttp();
    endFileWrites();
    mailbox::clear();
    endDevice();
    stage().clear();
    releaseNow();
    closeStores();
    stopRenderer();
    ending.window_.reset();
    ending.doorbell_.reset();
    if (endSound()) SDL_Quit(); // it would wait for a device that hangs
    setErrorHandler({});
    ending.reset();
}

void App::reset() {
    options_ = {};
    invocations_.clear();
    started_ = active_ = activationTold_ = inBackground_ = exiting_ = left_ = handedOver_ = false;
    engineRuns_ = hasFocus_ = true;
    exitCode_ = 0;
}

} // namespace rt
