#include "base/TimeoutUtil.h"

#include "runtime/SteppedApp.h"

#include <optional>

using hollyfen::TimeoutUtil;

namespace {

class Timeouts : public SteppedApp {
protected:
    ~Timeouts() override { TimeoutUtil::frameRate = 60; }

    // Returns the number of game steps until a function with this delay is called.
    std::optional<int> stepsUntilCall(int delay) {
        int frame = 0;
        std::optional<int> called;
        TimeoutUtil::callAfterFrames(&owner, delay, [&] { called = frame; });
        while (!called && frame < 1000) {
            ++frame;
            runSteps(1);
        }
        return called;
    }

    rt::CallbackOwner owner;
};

} // namespace

TEST_F(Timeouts, DelayIsIndependentOfFrameRate) {
    struct Case {
        double frameRate;
        int delay, frame;
    };
    for (const auto& [frameRate, delay, frame] :
         {Case{60, 1, 3}, {30, 1, 2}, {60, 30, 61}, {30, 30, 31}, {60, 0, 1}, {60, -3, 1}, {0.5, 30, 2}}) {
        TimeoutUtil::frameRate = frameRate;
        EXPECT_EQ(stepsUntilCall(delay), frame) << "a delay of " << delay << " at " << frameRate << " steps per second";
    }
}

TEST_F(Timeouts, RepeatedInitDoesNotSpeedUpTimeouts) {
    TimeoutUtil first, second;
    first.init();
    first.init();
    second.init();
    EXPECT_EQ(stepsUntilCall(30), 61);
    EXPECT_EQ(stepsUntilCall(1), 3) << "delays must still work after the queue was empty";
}

TEST_F(Timeouts, ExceptionInCallbackDoesNotStopOtherCallbacks) {
    int failing = 0;
    std::string order;
    TimeoutUtil::callAfterFrames(&owner, 1, [&] {
        ++failing;
        throw std::runtime_error("on purpose");
    });
    TimeoutUtil::callAfterFrames(&owner, 1, [&] { order += "a"; });
    TimeoutUtil::callAfterFrames(&owner, 1, [&] { order += "b"; });
    runSteps(10);
    EXPECT_EQ(failing, 1);
    EXPECT_EQ(order, "ab");
}

TEST_F(Timeouts, CallbackCanClearAndRefillQueue) {
    std::string called;
    TimeoutUtil::callAfterFrames(&owner, 1, [&] {
        TimeoutUtil::clearQueue();
        TimeoutUtil::callAfterFrames(&owner, 1, [&] { called += "new "; });
    });
    TimeoutUtil::callAfterFrames(&owner, 1, [&] { called += "dropped "; });
    TimeoutUtil::callAfterFrames(
        &owner, 1, [&] { called += "kept "; }, TimeoutUtil::Cancellable::No);
    runSteps(10);
    EXPECT_EQ(called, "kept new ");
}

TEST_F(Timeouts, TimeoutIsCancelledWhenOwnerIsDestroyed) {
    bool called = false;
    {
        rt::CallbackOwner closed;
        TimeoutUtil::callAfterFrames(&closed, 1, [&] { called = true; });
    }
    runSteps(10);
    EXPECT_FALSE(called);
}
