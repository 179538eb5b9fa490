#include "runtime/data/Event.h"

#include "runtime/data/Census.h"
#include "runtime/data/Guard.h"

#include <algorithm>
#include <unordered_set>

namespace rt {

namespace {

// Base class of the lists of listeners. Registers every list, so that census::listenerCount() can count the listeners.
struct ListenerListBase {
    static std::unordered_set<const ListenerListBase*>& allLists() {
        // This set is never deleted, because a dispatcher may be destroyed after all other static objects.
        static auto& lists = *new std::unordered_set<const ListenerListBase*>;
        return lists;
    }
    ListenerListBase() { allLists().insert(this); }
    virtual ~ListenerListBase() { allLists().erase(this); }
    virtual std::size_t livingListenerCount() const = 0;
};

} // namespace

std::size_t census::listenerCount() {
    std::size_t count = 0;
    for (const ListenerListBase* list : ListenerListBase::allLists()) count += list->livingListenerCount();
    return count;
}

struct EventDispatcher::Listeners final : ListenerListBase {
    struct Listener {
        Id id;
        std::string type;
        OwnerRef owner;
        MethodPointer methodPointer;
        Handler handler;
        bool removed = false;

        bool isListeningTo(std::string_view event) const { return !removed && type == event && owner.isAlive(); }
    };

    // Listeners are stored by pointer, so that a running handler keeps its address when other listeners are added.
    std::vector<std::unique_ptr<Listener>> allListeners;
    std::size_t cleanUpAtSize = 8;     // when the list has grown to this size, dead listeners are deleted
    int dispatchDepth = 0;             // number of running dispatches; a listener may dispatch another event
    bool mayHaveDeadListeners = false; // true if the list may contain listeners that were removed or whose owner has ended

    std::size_t livingListenerCount() const override {
        return std::size_t(std::ranges::count_if(allListeners, [](const auto& l) { return !l->removed && l->owner.isAlive(); }));
    }

    template <class Match>
    void removeIf(Match match) {
        for (const auto& listener : allListeners)
            if (!listener->removed && match(*listener)) markAsRemoved(*listener);
        eraseDeadListeners();
    }
    void markAsRemoved(Listener& listener) { listener.removed = mayHaveDeadListeners = true; }

    // Between these two calls, removed listeners are only marked, so that the indices of all listeners stay valid.
    void beginDispatch() { ++dispatchDepth; }
    void endDispatch() {
        --dispatchDepth;
        eraseDeadListeners();
    }

    // Must be called before a listener is added. Owners may have ended without unsubscribing their listeners. So that the list
    // does not keep growing, this function deletes such listeners whenever the list has doubled its size.
    void eraseDeadListenersIfListHasGrown() {
        if (allListeners.size() < cleanUpAtSize) return;
        mayHaveDeadListeners = true;
        eraseDeadListeners();
    }

    // Deletes removed listeners. Does nothing during a dispatch, because the running handler may belong to a removed listener.
    void eraseDeadListeners() {
        if (!mayHaveDeadListeners || dispatchDepth > 0) return;
        mayHaveDeadListeners = false;
        const auto firstDead = std::stable_partition(allListeners.begin(), allListeners.end(),
                                                     [](const auto& l) { return !l->removed && l->owner.isAlive(); });
        // Remove the dead listeners from the list before they are deleted, because deleting a handler may destroy objects whose
        // destructors use this list.
        const std::vector<std::unique_ptr<Listener>> deadListeners(std::make_move_iterator(firstDead),
                                                                   std::make_move_iterator(allListeners.end()));
        allListeners.erase(firstDead, allListeners.end());
        cleanUpAtSize = std::max<std::size_t>(8, 2 * allListeners.size());
    }
};

namespace {

EventDispatcher::Id nextId() {
    static EventDispatcher::Id last = 0;
    return ++last;
}

} // namespace

EventDispatcher::~EventDispatcher() {
    // A running dispatch keeps the list alive, but must not call any further listeners.
    const std::shared_ptr<Listeners> listeners = std::exchange(listeners_, nullptr);
    if (listeners) listeners->removeIf([](const auto&) { return true; });
}

// Adds a listener: from now on, `handler` is called for every event of this type that this object sends. The listener belongs to
// `owner` and ends with it. If the listener is a member function, `key` identifies this function. Returns an id with which the
// listener can be removed.
EventDispatcher::Id EventDispatcher::subscribe(std::string_view type, CallbackOwner* owner, MethodPointer key, Handler handler) {
    if (!listeners_) listeners_ = std::make_shared<Listeners>();
    const OwnerRef ownerRef = weakRefOf(owner);

    // If the same member function already listens to this event, do not add it again. Lambdas have no key, so they cannot be
    // compared.
    const bool isMethod = key.signature != nullptr;
    if (isMethod) {
        for (const auto& listener : listeners_->allListeners)
            if (listener->methodPointer == key && listener->owner == ownerRef && listener->isListeningTo(type))
                return listener->id;
    }

    // Delete listeners whose owner no longer exists, so that the list does not keep growing.
    listeners_->eraseDeadListenersIfListHasGrown();

    // Add the new listener.
    const Id id = nextId();
    listeners_->allListeners.push_back(
        std::make_unique<Listeners::Listener>(Listeners::Listener{id, std::string(type), ownerRef, key, std::move(handler)}));
    return id;
}

void EventDispatcher::unsubscribe(std::string_view type, CallbackOwner* owner, MethodPointer key) {
    if (!listeners_ || !owner) return;
    listeners_->removeIf(
        [&, ref = owner->weakRef()](const auto& l) { return l.methodPointer == key && l.owner == ref && l.type == type; });
}

void EventDispatcher::off(std::string_view type, CallbackOwner* owner) {
    if (!listeners_ || !owner) return;
    listeners_->removeIf([&, ref = owner->weakRef()](const auto& l) { return l.owner == ref && l.type == type; });
}

void EventDispatcher::off(std::string_view type) {
    if (listeners_) listeners_->removeIf([&](const auto& l) { return l.type == type; });
}

void EventDispatcher::off(Id id) {
    if (listeners_) listeners_->removeIf([&](const auto& l) { return l.id == id; });
}

void EventDispatcher::removeAllListeners() {
    if (listeners_) listeners_->removeIf([](const auto&) { return true; });
}

bool EventDispatcher::hasListener(std::string_view type) const {
    return listeners_ && std::ranges::any_of(listeners_->allListeners, [&](const auto& l) { return l->isListeningTo(type); });
}

void EventDispatcher::dispatch(Event& event) {
    // A listener may forward its event to another dispatcher, which becomes the event's target. When that dispatcher has
    // finished, restore the previous target.
    EventDispatcher* const previousTarget = std::exchange(event.target, this);
    callOwnListeners(event);
    event.target = previousTarget;
}

// Called when an event reaches this object. Calls all listeners that were added to this object for this type of event. A listener
// may add and remove listeners, or destroy this object.
void EventDispatcher::callOwnListeners(Event& event) {
    const std::shared_ptr<Listeners> listeners = listeners_; // keeps the list in memory if a listener destroys this object
    if (!listeners) return;
    EventDispatcher* const previousTarget = std::exchange(event.currentTarget, this);

    listeners->beginDispatch(); // until endDispatch(), removed listeners stay in the list, so that no index changes
    const std::size_t count = listeners->allListeners.size(); // listeners that are added from now on do not receive this event
    for (std::size_t i = 0; i < count && !event.mustSkipListeners(); ++i) {
        Listeners::Listener& listener = *listeners->allListeners[i];
        if (!listener.owner.isAlive()) {
            listeners->markAsRemoved(listener); // endDispatch() deletes the listener
            continue;
        }
        if (!listener.isListeningTo(event.type)) continue;

        // Call the listener. If it throws an exception, log the exception and continue with the next listener.
        try {
            listener.handler(event);
        } catch (...) {
            reportException("listener of " + event.type);
        }
    }
    event.currentTarget = previousTarget;
    listeners->endDispatch();
}

} // namespace rt
