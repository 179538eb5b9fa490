#include "runtime/SteppedApp.h"
#include "runtime/anim/Clock.h"
#include "runtime/anim/FrameClip.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Guard.h"

using namespace rt;

namespace {

struct Thing : CallbackOwner {
    double place = 0, size = 1;
    using CallbackOwner::stopCallbacks;
};

class TweensAndTimers : public SteppedApp {
protected:
    Thing thing;
    std::string callbackLog;
    auto createCallback(std::string text) {
        return [this, text] { callbackLog += text; };
    }
    // Runs `last` game steps. Returns the number of each step in which callbacks have run, followed by the texts that they have
    // added to `callbackLog`.
    std::string runAndLogSteps(int last) {
        std::string log;
        for (int i = 1; i <= last; ++i) {
            callbackLog.clear();
            app().step();
            if (!callbackLog.empty()) log += std::to_string(i) + callbackLog + " ";
        }
        return log;
    }
};

} // namespace

TEST_F(TweensAndTimers, TweensCompleteBeforeTimersOfTheSameGameStep) {
    timers().afterMilliseconds(500, &thing, createCallback("timer"));
    rt::clock().afterSeconds(0.5, &thing, createCallback("delayed"));
    rt::clock().tween(&thing, 0.5).to(thing.place, 10).onComplete(createCallback("tween"));
    EXPECT_EQ(runAndLogSteps(60), "30delayedtweentimer ");
    EXPECT_EQ(thing.place, 10);
}

// The tween must start at the same time, whether it is created before or after the clocks advance in a game step.
TEST_F(TweensAndTimers, NewTweenStartsInTheNextGameStep) {
    Clock level;
    Thing other;
    rt::clock().add(level);
    rt::clock().afterSeconds(seconds(ticksPerGameStep), &thing, [&] {
        level.tween(&other, 0.5).to(other.place, 30).onComplete(createCallback("fromClock"));
        timers().afterMilliseconds(0, &thing, [&] {
            callbackLog += "timer";
            rt::clock().tween(&thing, 0.5).to(thing.place, 30);
        });
    });
    EXPECT_EQ(runAndLogSteps(2), "2timer ");
    EXPECT_DOUBLE_EQ(other.place, 1);
    EXPECT_EQ(thing.place, 0);
    EXPECT_EQ(runAndLogSteps(29), "29fromClock ");
    EXPECT_DOUBLE_EQ(thing.place, 29);
}

TEST_F(TweensAndTimers, RemovingAClockFromItsParentPausesItsTweens) {
    Clock level;
    rt::clock().add(level);
    rt::clock().add(level); // the second call has no effect
    level.tween(&thing, 1).to(thing.place, 60);
    const auto call = level.afterSeconds(0.5, &thing, createCallback("call"));
    timers().afterMilliseconds(500, &thing, createCallback("timer"));
    runSteps(20);
    EXPECT_DOUBLE_EQ(thing.place, 20);
    rt::clock().remove(level);
    EXPECT_EQ(runAndLogSteps(20), "10timer ");
    EXPECT_DOUBLE_EQ(thing.place, 20);
    rt::clock().add(level);
    level.remove(call);
    runSteps(20);
    EXPECT_DOUBLE_EQ(thing.place, 40);
    level.add(call); // the delayed call continues with its remaining delay
    EXPECT_EQ(runAndLogSteps(20), "10call ");
}

TEST_F(TweensAndTimers, NoCallbackRunsAfterOwnerIsDestroyed) {
    auto owner = std::make_unique<Thing>();
    const auto all = [&](const char* name) {
        rt::clock()
            .tween(owner.get(), 0)
            .to(owner->place, 1)
            .onStart(createCallback(name))
            .onUpdate(createCallback(name))
            .onComplete(createCallback(name));
        rt::clock().tween(&thing, 0).onComplete(owner.get(), createCallback(name));
        rt::clock().afterSeconds(0, owner.get(), createCallback(name));
        timers().afterMilliseconds(0, owner.get(), createCallback(name));
        timers().everyMilliseconds(20, owner.get(), createCallback(name));
    };
    all("freed");
    owner.reset();
    EXPECT_EQ(runAndLogSteps(3), "");
    owner = std::make_unique<Thing>();
    all("ended");
    owner->stopCallbacks();
    EXPECT_FALSE(rt::clock().hasTweens(owner.get()));
    EXPECT_EQ(runAndLogSteps(3), "");
}

TEST_F(TweensAndTimers, CallbackCanRemoveItsOwnTweenOrTimer) {
    const auto stop = [&](const char* name) {
        return [this, name] {
            callbackLog += name;
            rt::clock().removeTweens(&thing);
        };
    };
    rt::clock().tween(&thing, 1).to(thing.place, 60).onStart(stop("start")).onUpdate(createCallback("never"));
    EXPECT_EQ(runAndLogSteps(2), "1start ");
    EXPECT_EQ(thing.place, 0);
    rt::clock().tween(&thing, 0).to(thing.place, 60).onUpdate(stop("update")).onComplete(createCallback("never"));
    EXPECT_EQ(runAndLogSteps(2), "1update ");
    EXPECT_EQ(thing.place, 60);
    rt::clock().tween(&thing, 0).onComplete(stop("end")).then(std::make_shared<Tween>(&thing, 0));
    EXPECT_EQ(runAndLogSteps(2), "1end ");
    EXPECT_FALSE(rt::clock().hasTweens(&thing));

    TimerId timer = 0;
    timer = timers().everyMilliseconds(100, &thing, [&] { callbackLog += "timer", timers().cancel(timer); });
    std::shared_ptr<DelayedCall> call;
    call = rt::clock().everySeconds(0.1, &thing, [&] { callbackLog += "call", rt::clock().remove(call); });
    EXPECT_EQ(runAndLogSteps(20), "6calltimer ");
    EXPECT_EQ(timer, 0u);
}

TEST_F(TweensAndTimers, DelayedTweenReadsStartValueAfterDelay) {
    rt::clock().tween(&thing, 0.1, Ease::OutElastic).to(thing.place, 0.3).delay(0.1).onStart(createCallback("start"));
    runSteps(6);
    thing.place = 1e9; // a start value so large that, because of rounding, start + (end - start) differs from the end value
    EXPECT_EQ(runAndLogSteps(6), "1start ");
    EXPECT_EQ(thing.place, 0.3);
}

TEST_F(TweensAndTimers, RepeatedTweenCanAlternateItsDirection) {
    rt::clock()
        .tween(&thing, 0.05, Ease::InQuad)
        .to(thing.place, 9)
        .repeat(3, 0.05)
        .alternateDirection()
        .onComplete(createCallback("end"));
    std::vector<double> places;
    for (int i = 0; i < 16; ++i) {
        runSteps(1);
        places.push_back(std::round(thing.place * 100) / 100);
    }
    EXPECT_EQ(places, (std::vector<double>{1, 4, 9, 9, 9, 9, 4, 1, 0, 0, 0, 0, 1, 4, 9, 9}));
    EXPECT_EQ(callbackLog, "end");
}

TEST_F(TweensAndTimers, NewerTweenOverridesOlderTween) {
    rt::clock().tween(&thing, 1).to(thing.place, 60).to(thing.size, 61);
    // In the first game step, the first tween changes `place` from 0 to 1. The second tween then starts at 1.
    Tween& later = rt::clock().tween(&thing, 0.5).to(thing.place, -29);
    runSteps(10);
    EXPECT_DOUBLE_EQ(thing.place, -9);
    EXPECT_DOUBLE_EQ(thing.size, 11);
    later.setEndValue(thing.place, 90);
    EXPECT_EQ(later.endValue(thing.place), 90);
    runSteps(20);
    EXPECT_EQ(thing.place, 90);
}

TEST_F(TweensAndTimers, TweenCanRestartInCompletionCallback) {
    const auto tween = std::make_shared<Tween>(&thing, 0.05);
    tween->to(thing.place, 3).onComplete([&] {
        callbackLog += "first";
        tween->clearAndRestart(0.05, Ease::Linear);
        tween->to(thing.place, 0).onComplete(createCallback("second"));
    });
    rt::clock().add(tween);
    EXPECT_EQ(runAndLogSteps(10), "3first 6second ");
    EXPECT_FALSE(rt::clock().contains(*tween));
}

TEST_F(TweensAndTimers, SimultaneousTimersFireInCreationOrder) {
    timers().afterMilliseconds(100, &thing, [&] {
        callbackLog += 'a';
        timers().afterMilliseconds(0, &thing, createCallback("0"));
    });
    timers().everyMilliseconds(50, &thing, createCallback("b"), 2);
    timers().afterMilliseconds(100, &thing, createCallback("c"));
    EXPECT_EQ(runAndLogSteps(20), "3b 6abc 70 ");
}

TEST_F(TweensAndTimers, TweenContinuesAfterItsCallbackThrows) {
    setErrorHandler([&](const std::string&, const std::string& what) { callbackLog += what; });
    rt::clock().tween(&thing, 0).onUpdate([] { throw std::runtime_error("!"); }).onComplete(createCallback("end"));
    rt::clock().afterSeconds(0, &thing, createCallback("next"));
    EXPECT_EQ(runAndLogSteps(3), "1!endnext ");
    setErrorHandler({});
}

TEST_F(TweensAndTimers, FrameAnimationPlaysOnlyWhileAClockAdvancesIt) {
    std::vector<TexturePtr> pictures;
    for (int i = 0; i < 3; ++i) pictures.push_back(Texture::fromColor(8, 8, 0));
    const auto clip = make<FrameClip>(pictures, 30);
    const auto empty = make<FrameClip>(std::vector<TexturePtr>(), 30);
    for (const auto& one : {clip, empty}) one->on(FrameClip::COMPLETE, &thing, createCallback(one == clip ? "clip" : "empty"));
    runSteps(10);
    EXPECT_EQ(clip->frameIndex(), 0);
    rt::clock().add(*clip);
    rt::clock().add(*empty);
    EXPECT_EQ(runAndLogSteps(13), "1empty 6clip 12clip ");
    clip->setLoop(false);
    EXPECT_EQ(runAndLogSteps(20), "5clip ");
    EXPECT_EQ(clip->texture(), pictures[2]);
    clip->play();
    EXPECT_EQ(clip->texture(), pictures[0]);
    EXPECT_EQ(runAndLogSteps(20), "6clip ");
}
