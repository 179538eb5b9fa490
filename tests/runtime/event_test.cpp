#include "runtime/data/Event.h"
#include "runtime/data/Guard.h"

#include <gtest/gtest.h>

using namespace rt;

namespace {

struct Listener : CallbackOwner {
    explicit Listener(std::string& heard, char sign = '.') : heard(heard), sign(sign) {}
    void hear() { heard += sign; }
    void hearToo() { heard += 'x'; }
    using CallbackOwner::stopCallbacks;
    std::string& heard;
    char sign;
};

struct Loud {
    virtual ~Loud() = default;
    virtual void shout() {}
};
struct Quiet {
    virtual ~Quiet() = default;
    virtual void whisper() {}
};
struct Both : CallbackOwner, Loud, Quiet {
    explicit Both(std::string& heard) : heard(heard) {}
    void shout() override { heard += 'S'; }
    void whisper() override { heard += 'w'; }
    std::string& heard;
};

} // namespace

TEST(Dispatcher, CallsListenersInSubscriptionOrder) {
    std::string heard;
    EventDispatcher dispatcher;
    Listener a(heard, 'a'), b(heard, 'b');
    for (int i = 0; i < 2; ++i) {
        dispatcher.on("score", &a, &Listener::hear);
        dispatcher.on("score", &b, &Listener::hear);
        dispatcher.on("score", &a, &Listener::hearToo);
    }
    dispatcher.dispatch("score");
    EXPECT_EQ(heard, "abx");
    dispatcher.off("score", &a, &Listener::hear);
    dispatcher.dispatch("score");
    EXPECT_EQ(heard, "abxbx");
}

TEST(Dispatcher, CallsListenerMethodsInheritedFromTwoBaseClasses) {
    std::string heard;
    EventDispatcher dispatcher;
    Both both(heard);
    dispatcher.on("talk", &both, &Loud::shout);
    dispatcher.on("talk", &both, &Quiet::whisper);
    dispatcher.dispatch("talk");
    EXPECT_EQ(heard, "Sw");
}

TEST(Dispatcher, RemovesListenersWhenTheirOwnerIsDestroyed) {
    std::string heard;
    EventDispatcher dispatcher;
    Listener ended(heard);
    auto gone = std::make_unique<Listener>(heard);
    dispatcher.on("x", &ended, &Listener::hear);
    dispatcher.on("x", gone.get(), &Listener::hear);
    ended.stopCallbacks();
    gone.reset();
    EXPECT_FALSE(dispatcher.hasListener("x"));
    dispatcher.dispatch("x");
    EXPECT_EQ(heard, "");
}

TEST(Dispatcher, ListenerAddedDuringDispatchWaitsForNextEvent) {
    std::string heard;
    EventDispatcher dispatcher;
    auto later = std::make_unique<Listener>(heard, 'l');
    Listener added(heard, 'n');
    dispatcher.on("x", permanentCallbackOwner(), [&] {
        heard += '1';
        for (int i = 0; i < 100; ++i)
            dispatcher.on("x", &added, [&] { added.hear(); }); // 100 new listeners force the dispatcher to reallocate its list
        if (later) dispatcher.off("x", later.get());
        later.reset();
        dispatcher.off("x"); // also removes the listener that is running now
        heard += '!';
    });
    dispatcher.on("x", later.get(), &Listener::hear);
    dispatcher.dispatch("x");
    EXPECT_EQ(heard, "1!");
    dispatcher.on("x", &added, &Listener::hear);
    dispatcher.dispatch("x");
    EXPECT_EQ(heard, "1!n");
}

TEST(Dispatcher, DispatcherCanBeDestroyedDuringDispatch) {
    std::string heard;
    auto dispatcher = std::make_unique<EventDispatcher>();
    const auto witness = std::make_shared<int>(0);
    dispatcher->on("x", permanentCallbackOwner(), [&, witness] {
        dispatcher->dispatch("inner");
        dispatcher.reset();
        // The dispatcher has been destroyed, but the variables that this lambda has captured must still exist.
        heard += std::to_string(witness.use_count());
    });
    dispatcher->on("x", permanentCallbackOwner(), [&] { heard += "never"; });
    dispatcher->on("inner", permanentCallbackOwner(), [&] { heard += 'i'; });
    dispatcher->dispatch("x");
    EXPECT_EQ(heard, "i2");
    EXPECT_EQ(witness.use_count(), 1);
}

TEST(Dispatcher, ContinuesAfterListenerThrows) {
    std::string heard;
    setErrorHandler([&](const std::string& where, const std::string& what) { heard += where + ": " + what; });
    EventDispatcher dispatcher;
    dispatcher.on("x", permanentCallbackOwner(), [] { throw std::runtime_error("broken"); });
    dispatcher.on("x", permanentCallbackOwner(), [&] { heard += " - next"; });
    dispatcher.dispatch("x");
    setErrorHandler({});
    EXPECT_EQ(heard, "listener of x: broken - next");
}

TEST(Dispatcher, ListenerCanStopRemainingListeners) {
    std::string heard;
    EventDispatcher dispatcher;
    dispatcher.on("x", permanentCallbackOwner(), [](Event& event) { event.stop(); });
    dispatcher.on("x", permanentCallbackOwner(), [&](Event& event) {
        heard += 'a';
        event.skipOtherListeners();
    });
    dispatcher.on("x", permanentCallbackOwner(), [&] { heard += 'b'; });
    dispatcher.dispatch("x");
    EXPECT_EQ(heard, "a");
}
