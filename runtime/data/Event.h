#pragma once

#include "runtime/data/CallbackOwner.h"
#include "runtime/data/Value.h"

#include <array>
#include <concepts>
#include <cstring>
#include <functional>
#include <string>
#include <string_view>

namespace rt {

class EventDispatcher;

// An event that a dispatcher sends. Derived classes add typed data; plain events carry a Value.
class Event {
public:
    explicit Event(std::string type, Value data = {}, bool bubbles = false)
        : type(std::move(type)), data(std::move(data)), bubbles(bubbles) {}
    virtual ~Event() = default;

    std::string type;
    Value data;
    bool bubbles = false;                     // true: also sent to the target's ancestors, up to the stage
    EventDispatcher* target = nullptr;        // the object on which dispatch() was called
    EventDispatcher* currentTarget = nullptr; // the object whose listener is running

    // A listener calls stop() to keep the event from reaching further objects. The other listeners of the current object still
    // run.
    void stop() { stopped_ = true; }
    // A listener calls skipOtherListeners() to keep the event from reaching any further listener.
    void skipOtherListeners() { stopped_ = mustSkipListeners_ = true; }
    bool wasStoppedByListener() const { return stopped_; }
    bool mustSkipListeners() const { return mustSkipListeners_; }

private:
    bool stopped_ = false;
    bool mustSkipListeners_ = false;
};

// Calls its listeners synchronously, in the order in which they were added. A listener that is added during a dispatch does not
// receive the current event. Listeners may destroy the dispatcher.
class EventDispatcher : public CallbackOwner {
public:
    using Handler = std::function<void(Event&)>;
    using Id = std::uint64_t;

    EventDispatcher() = default;
    EventDispatcher(const EventDispatcher&) = delete; // listeners belong to one object, not to its copies
    EventDispatcher& operator=(const EventDispatcher&) = delete;
    ~EventDispatcher() override;

    // Example: on(type, this, &Panel::onScoreChanged). The function may take an Event& or a class derived from Event. Adding the
    // same function twice has no effect.
    template <class T, class Base, class R, class... Arg>
    requires std::derived_from<T, Base> Id on(std::string_view type, T* owner, R (Base::*method)(Arg...)) {
        return subscribe(type, owner, toMethodPointer(method),
                         [owner, method](Event& event) { call(static_cast<Base*>(owner), method, event); });
    }
    // Example: on(type, this, [this](Event& event) {...}). Every call adds another listener.
    template <class F>
    requires(std::is_invocable_v<F, Event&> || std::is_invocable_v<F>) Id
        on(std::string_view type, CallbackOwner* owner, F handler) {
        if constexpr (std::is_invocable_v<F, Event&>)
            return subscribe(type, owner, {}, Handler(std::move(handler)));
        else
            return subscribe(type, owner, {}, [handler = std::move(handler)](Event&) mutable { handler(); });
    }
    template <class T, class Base, class R, class... Arg>
    requires std::derived_from<T, Base>
    void off(std::string_view type, T* owner, R (Base::*method)(Arg...)) { unsubscribe(type, owner, toMethodPointer(method)); }
    void off(std::string_view type, CallbackOwner* owner); // removes all listeners of this owner for this type
    void off(std::string_view type);                       // removes all listeners for this type
    void off(Id id);
    void removeAllListeners();
    bool hasListener(std::string_view type) const;

    virtual void dispatch(Event& event);
    void dispatch(Event&& event) { dispatch(event); }
    void dispatch(std::string_view type, Value data = {}, bool bubbles = false) {
        Event event{std::string(type), std::move(data), bubbles};
        dispatch(event);
    }

protected:
    void callOwnListeners(Event& event);

private:
    // Identifies a member function. `signature` is needed because pointers to virtual functions of different classes may have the
    // same bytes.
    struct MethodPointer {
        const void* signature = nullptr;
        std::array<unsigned char, 2 * sizeof(void*)> method{};
        bool operator==(const MethodPointer&) const = default;
    };
    template <class Method>
    static inline char methodType = 0;
    template <class Method>
    static MethodPointer toMethodPointer(Method method) {
        MethodPointer key{&methodType<Method>, {}};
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
        if constexpr (std::is_same_v<E, Event>) (object->*method)(event);
        // A function whose parameter is a class derived from Event only receives events of that class.
        else if (auto* own = dynamic_cast<E*>(&event))
            (object->*method)(*own);
    }
    Id subscribe(std::string_view type, CallbackOwner* owner, MethodPointer key, Handler handler);
    void unsubscribe(std::string_view type, CallbackOwner* owner, MethodPointer key);

    struct Listeners;
    std::shared_ptr<Listeners> listeners_; // null until the first listener is added
};

} // namespace rt
