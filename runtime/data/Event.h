#pragma once

#include "runtime/data/Owner.h"
#include "runtime/data/Value.h"

#include <array>
#include <concepts>
#include <cstring>
#include <functional>
#include <string>
#include <string_view>

namespace rt {

class Dispatcher;

// What a dispatcher sends. Classes of events add their payload; plain ones carry a Value.
class Event {
public:
    explicit Event(std::string type, Value data = {}, bool bubbles = false)
        : type(std::move(type)), data(std::move(data)), bubbles(bubbles) {}
    virtual ~Event() = default;

    std::string type;
    Value data;
    bool bubbles = false;          // climbs the display tree from the target to the stage
    Dispatcher* target = nullptr;  // where it was sent
    Dispatcher* current = nullptr; // whose listener is running

    void stop() { stopped_ = true; }              // no further object hears it; the other listeners of this one still do
    void stopAtOnce() { stopped_ = cut_ = true; } // no further listener hears it
    bool stopped() const { return stopped_; }
    bool cut() const { return cut_; }

private:
    bool stopped_ = false;
    bool cut_ = false;
};

// Sends synchronously, in order of subscription. The same member function of the same owner counts once. A listener added during
// a dispatch does not hear that event, one removed never runs again, one whose owner has ended is dropped. Calls nest freely, and
// the dispatcher itself may go while it sends.
class Dispatcher : public Owner {
public:
    using Handler = std::function<void(Event&)>;
    using Id = std::uint64_t;

    Dispatcher() = default;
    Dispatcher(const Dispatcher&) = delete; // listeners know one object, not its copies
    Dispatcher& operator=(const Dispatcher&) = delete;
    ~Dispatcher() override;

    // on(Type, this, &Panel::onScore) with a handler of no argument, an Event& or a class derived from Event.
    template <class T, class Base, class R, class... Arg>
    requires std::derived_from<T, Base> Id on(std::string_view type, T* owner, R (Base::*method)(Arg...)) {
        return subscribe(type, owner, keyOf(method),
                         [owner, method](Event& event) { call(static_cast<Base*>(owner), method, event); });
    }
    // on(type, this, [this](Event& event) {...}); every call adds a listener.
    template <class F>
    requires(std::is_invocable_v<F, Event&> || std::is_invocable_v<F>) Id on(std::string_view type, Owner* owner, F handler) {
        if constexpr (std::is_invocable_v<F, Event&>)
            return subscribe(type, owner, {}, Handler(std::move(handler)));
        else
            return subscribe(type, owner, {}, [handler = std::move(handler)](Event&) mutable { handler(); });
    }
    template <class T, class Base, class R, class... Arg>
    requires std::derived_from<T, Base>
    void off(std::string_view type, T* owner, R (Base::*method)(Arg...)) { unsubscribe(type, owner, keyOf(method)); }
    void off(std::string_view type, Owner* owner); // all of this owner
    void off(std::string_view type);               // all of this type
    void off(Id id);
    void offAll();
    bool hears(std::string_view type) const;

    virtual void dispatch(Event& event);
    void dispatch(Event&& event) { dispatch(event); }
    void dispatch(std::string_view type, Value data = {}, bool bubbles = false) {
        Event event{std::string(type), std::move(data), bubbles};
        dispatch(event);
    }

protected:
    void notify(Event& event); // runs the listeners of this object only

private:
    // Tells member functions apart. The class belongs to it: virtual functions of two classes may have the same bytes.
    struct Key {
        const void* type = nullptr;
        std::array<unsigned char, 2 * sizeof(void*)> method{};
        bool operator==(const Key&) const = default;
    };
    template <class Method>
    static inline char methodType = 0;
    template <class Method>
    static Key keyOf(Method method) {
        Key key{&methodType<Method>, {}};
        static_assert(sizeof method <= sizeof key.method);
        std::memcpy(key.method.data(), &method, sizeof method);
        return key;
    }
    template <class Base, class R>
    static void call(Base* object, R (Base::*method)(), Event&) {
        (object->*method)();
    }
    template <class Base, class R, class Arg>
    static void call(Base* object, R (Base::*method)(Arg), Event& event) {
        using E = std::remove_cvref_t<Arg>;
        if constexpr (std::is_same_v<E, Event>)
            (object->*method)(event);
        else if (auto* own = dynamic_cast<E*>(&event))
            (object->*method)(*own);
    }
    Id subscribe(std::string_view type, Owner* owner, Key key, Handler handler);
    void unsubscribe(std::string_view type, Owner* owner, Key key);

    struct Listeners;
    std::shared_ptr<Listeners> listeners_; // made with the first listener
};

} // namespace rt
