#include "runtime/SteppedApp.h"
#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "runtime/display/Stage.h"
#include "runtime/net/Http.h"

using namespace rt;

namespace {

struct Frames : SteppedApp {
    std::string told;
    auto tell(const char* text) {
        return [this, text] { told += text; };
    }
    void answer() { // fails at once, and is told like any other
        http().setOnline(false);
        http().get("http://localhost/", forever(), [this](const HttpResult&) { told += "answer "; });
    }
};

} // namespace

TEST_F(Frames, EveryPartOfAFrameHasItsPlace) {
    timers().every(0, forever(), tell("timer "));
    rt::clock().every(0, forever(), tell("clock "));
    stage().on(DisplayObject::FRAME, forever(), tell("frame "));
    answer();
    app().on(App::INVOKE, forever(), tell("invoke "));
    app().step();
    EXPECT_EQ(told, "invoke answer frame clock timer ");
}

TEST_F(Frames, TheBackgroundStopsFramesAndClocksButNotTimersAndAnswers) {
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

TEST_F(Frames, AClosedWindowGoesToTheBackgroundAndThenExits) {
    app().on(App::ACTIVATE, forever(), tell("active "));
    app().on(App::DEACTIVATE, forever(), tell("inactive "));
    app().on(App::EXITING, forever(), tell("exiting"));
    steps(2);
    app().close();
    steps(2);
    EXPECT_EQ(told, "active inactive exiting");
}
