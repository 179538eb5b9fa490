#include "runtime/SteppedApp.h"
#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "runtime/display/Stage.h"
#include "runtime/net/Http.h"
#include "world/LoopbackServer.h"

#include <ctime>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace rt;

// The main loop reads two clocks. While the device sleeps, CLOCK_BOOTTIME continues, but CLOCK_MONOTONIC stops.
static int hung = 0, slept = 0; // simulated duration of a slow call and of a device sleep, in seconds
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
    const int result = int(syscall(SYS_clock_gettime, clock, time));
    if (clock == CLOCK_BOOTTIME || clock == CLOCK_MONOTONIC) time->tv_sec += hung;
    if (clock == CLOCK_BOOTTIME) time->tv_sec += slept;
    return result;
}

namespace {

struct GameLoop : SteppedApp {
    std::string told;
    auto tell(const char* text) {
        return [this, text] { told += text; };
    }
    // Sends a request that fails immediately, because the game is offline. The failure is reported like any other response.
    void answer() {
        http().setOnline(false);
        http().get("http://localhost/", forever(), [this](const HttpResult&) { told += "answer "; });
    }
};

} // namespace

TEST_F(GameLoop, EachGameStepRunsItsPartsInFixedOrder) {
    timers().every(0, forever(), tell("timer "));
    rt::clock().every(0, forever(), tell("clock "));
    stage().on(DisplayObject::FRAME, forever(), tell("frame "));
    answer();
    app().on(App::INVOKE, forever(), tell("invoke "));
    app().step();
    EXPECT_EQ(told, "invoke answer frame clock timer ");
}

TEST_F(GameLoop, AnimationsPauseInBackgroundButTimersRun) {
    double place = 0;
    rt::clock().tween(forever(), 1).to(place, 60);
    steps(10);
    app().background();
    stage().on(DisplayObject::FRAME, forever(), tell("frame"));
    timers().after(5000, forever(), tell("timer"));
    answer();
    app().pass(10);
    EXPECT_EQ(told, "answer timer");
    EXPECT_DOUBLE_EQ(place, 10);
    app().foreground();
    steps(1);
    EXPECT_DOUBLE_EQ(place, 11);
}

// After the device has slept, the game must behave as if it had been in the background, even if it is still loading.
TEST_F(GameLoop, DeviceSleepSendsGameToBackground) {
    double place = 0;
    rt::clock().tween(forever(), 1).to(place, 60);
    app().on(App::ACTIVATE, forever(), tell("active "));
    app().on(App::DEACTIVATE, forever(), tell("inactive "));
    timers().every(3'000'000, forever(), tell("timer "));
    for (const bool loading : {false, true}) {
        app().runInBackground(loading);
        steps(1);
        told.clear();
        app().step(false, ticks(3600));
        EXPECT_EQ(told, "inactive timer active ");
    }
    EXPECT_DOUBLE_EQ(place, 2);
}

// The game saves the player's progress when it goes to the background and when it returns. In this test, saving takes 12 seconds
// each time.
TEST_F(GameLoop, SlowSavingIsNotMistakenForDeviceSleep) {
    int frames = 0, returns = 0;
    for (const char* const saving : {App::DEACTIVATE, App::ACTIVATE}) app().on(saving, forever(), [] { hung += 12; });
    app().on(App::DEACTIVATE, forever(), tell("away "));
    app().on(App::ACTIVATE, forever(), [&] { slept += ++returns < 3 ? 3600 : 0; });
    stage().on(DisplayObject::FRAME, forever(), [&] {
        if (++frames == 10) app().exit();
    });
    EXPECT_EQ(app().run(), 0);
    EXPECT_EQ(told, "away away ");
    hung = 0;
}

// The test sends a new request after each response. The test succeeds as soon as five responses arrive within a single pause
// between two game steps.
TEST_F(GameLoop, HttpResponsesArriveBetweenGameSteps) {
    const LoopbackServer silent([](const std::string&) { return std::string(); }),
        quick([](const std::string&) { return LoopbackServer::reply("200 OK", ""); });
    int frames = 0, answers = 0;
    const std::function<void()> ask = [&] {
        http().get(quick.url("/"), forever(), [&](const HttpResult&) {
            if (++answers == 5) return app().exit();
            ask();
        });
    };
    stage().on(DisplayObject::FRAME, forever(), [&] {
        answers = 0;
        if (++frames == 600) app().exit(1);
    });
    http().get(silent.url("/"), forever(), [](const HttpResult&) {});
    ask();
    EXPECT_EQ(app().run(), 0);
}

TEST_F(GameLoop, SecondGameInstancePassesArgumentsToFirst) {
    app().on(App::INVOKE, forever(), [this](Event& event) {
        for (const Value& argument : event.data.items()) told += argument.text() + " ";
    });
    steps(1);
    for (const std::vector<std::string>& arguments : {std::vector<std::string>{}, {"hollyfen://gift?a=1", "network=vkm"}}) {
        const pid_t second = fork();
        if (second == 0) {
            App::Options options = app().options();
            options.arguments = arguments;
            _exit(!app().start(options) && app().passedToRunningGame() ? 0 : 1);
        }
        int end = -1;
        while (waitpid(second, &end, WNOHANG) == 0) steps(1);
        EXPECT_EQ(end, 0);
    }
    EXPECT_EQ(told, "hollyfen://gift?a=1 network=vkm ");
}

TEST_F(GameLoop, ClosingWindowDeactivatesGameThenExits) {
    app().on(App::ACTIVATE, forever(), tell("active "));
    app().on(App::DEACTIVATE, forever(), tell("inactive "));
    app().on(App::EXITING, forever(), tell("exiting"));
    steps(2);
    app().close();
    steps(2);
    EXPECT_EQ(told, "active inactive exiting");
}
