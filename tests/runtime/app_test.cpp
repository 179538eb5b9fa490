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
static int hangSeconds = 0, sleepSeconds = 0; // simulated duration of a slow call and of a device sleep
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
    const int result = int(syscall(SYS_clock_gettime, clock, time));
    if (clock == CLOCK_BOOTTIME || clock == CLOCK_MONOTONIC) time->tv_sec += hangSeconds;
    if (clock == CLOCK_BOOTTIME) time->tv_sec += sleepSeconds;
    return result;
}

namespace {

struct GameLoop : SteppedApp {
    std::string callbackLog;
    auto createCallback(const char* text) {
        return [this, text] { callbackLog += text; };
    }
    // Sends a request that fails immediately, because the game is offline. The failure is reported like any other response.
    void sendFailingRequest() {
        http().setOnline(false);
        http().get("http://localhost/", permanentCallbackOwner(), [this](const HttpResult&) { callbackLog += "answer "; });
    }
};

} // namespace

TEST_F(GameLoop, EachGameStepRunsItsPartsInFixedOrder) {
    timers().everyMilliseconds(0, permanentCallbackOwner(), createCallback("timer "));
    rt::clock().everySeconds(0, permanentCallbackOwner(), createCallback("clock "));
    stage().on(DisplayObject::FRAME, permanentCallbackOwner(), createCallback("frame "));
    sendFailingRequest();
    app().on(App::LAUNCHED, permanentCallbackOwner(), createCallback("invoke "));
    app().step();
    EXPECT_EQ(callbackLog, "invoke answer frame clock timer ");
}

TEST_F(GameLoop, AnimationsPauseInBackgroundButTimersRun) {
    double place = 0;
    rt::clock().tween(permanentCallbackOwner(), 1).to(place, 60);
    runSteps(10);
    app().goToBackground();
    stage().on(DisplayObject::FRAME, permanentCallbackOwner(), createCallback("frame"));
    timers().afterMilliseconds(5000, permanentCallbackOwner(), createCallback("timer"));
    sendFailingRequest();
    app().runFor(10);
    EXPECT_EQ(callbackLog, "answer timer");
    EXPECT_DOUBLE_EQ(place, 10);
    app().returnToForeground();
    runSteps(1);
    EXPECT_DOUBLE_EQ(place, 11);
}

// After the device has slept, the game must behave as if it had been in the background, even if it is still loading.
TEST_F(GameLoop, DeviceSleepSendsGameToBackground) {
    double place = 0;
    rt::clock().tween(permanentCallbackOwner(), 1).to(place, 60);
    app().on(App::ACTIVATE, permanentCallbackOwner(), createCallback("active "));
    app().on(App::DEACTIVATE, permanentCallbackOwner(), createCallback("inactive "));
    timers().everyMilliseconds(3'000'000, permanentCallbackOwner(), createCallback("timer "));
    for (const bool loading : {false, true}) {
        app().setRunsInBackground(loading);
        runSteps(1);
        callbackLog.clear();
        app().step(ticks(3600));
        EXPECT_EQ(callbackLog, "inactive timer active ");
    }
    EXPECT_DOUBLE_EQ(place, 2);
}

// The game saves the player's progress when it goes to the background and when it returns. In this test, saving takes 12 seconds
// each time.
TEST_F(GameLoop, SlowSavingIsNotMistakenForDeviceSleep) {
    int frames = 0, returns = 0;
    for (const char* const saving : {App::DEACTIVATE, App::ACTIVATE})
        app().on(saving, permanentCallbackOwner(), [] { hangSeconds += 12; });
    app().on(App::DEACTIVATE, permanentCallbackOwner(), createCallback("away "));
    app().on(App::ACTIVATE, permanentCallbackOwner(), [&] { sleepSeconds += ++returns < 3 ? 3600 : 0; });
    stage().on(DisplayObject::FRAME, permanentCallbackOwner(), [&] {
        if (++frames == 10) app().exit();
    });
    EXPECT_EQ(app().run(), 0);
    EXPECT_EQ(callbackLog, "away away ");
    hangSeconds = 0;
}

// The test sends a new request after each response. The test succeeds as soon as five responses arrive within a single pause
// between two game steps.
TEST_F(GameLoop, HttpResponsesArriveBetweenGameSteps) {
    const LoopbackServer silent([](const std::string&) { return std::string(); }),
        quick([](const std::string&) { return LoopbackServer::createResponse("200 OK", ""); });
    int frames = 0, answers = 0;
    const std::function<void()> ask = [&] {
        http().get(quick.url("/"), permanentCallbackOwner(), [&](const HttpResult&) {
            if (++answers == 5) return app().exit();
            ask();
        });
    };
    stage().on(DisplayObject::FRAME, permanentCallbackOwner(), [&] {
        answers = 0;
        if (++frames == 600) app().exit(1);
    });
    http().get(silent.url("/"), permanentCallbackOwner(), [](const HttpResult&) {});
    ask();
    EXPECT_EQ(app().run(), 0);
}

TEST_F(GameLoop, SecondGameInstancePassesArgumentsToFirst) {
    app().on(App::LAUNCHED, permanentCallbackOwner(), [this](Event& event) {
        for (const Value& argument : event.data.items()) callbackLog += argument.text() + " ";
    });
    runSteps(1);
    for (const std::vector<std::string>& arguments : {std::vector<std::string>{}, {"hollyfen://gift?a=1", "network=vkm"}}) {
        const pid_t second = fork();
        if (second == 0) {
            App::Options options = app().options();
            options.arguments = arguments;
            _exit(!app().start(options) && app().hasSentArgumentsToRunningGame() ? 0 : 1);
        }
        int end = -1;
        while (waitpid(second, &end, WNOHANG) == 0) runSteps(1);
        EXPECT_EQ(end, 0);
    }
    EXPECT_EQ(callbackLog, "hollyfen://gift?a=1 network=vkm ");
}

TEST_F(GameLoop, ClosingWindowDeactivatesGameThenExits) {
    app().on(App::ACTIVATE, permanentCallbackOwner(), createCallback("active "));
    app().on(App::DEACTIVATE, permanentCallbackOwner(), createCallback("inactive "));
    app().on(App::EXITING, permanentCallbackOwner(), createCallback("exiting"));
    runSteps(2);
    app().close();
    runSteps(2);
    EXPECT_EQ(callbackLog, "active inactive exiting");
}
