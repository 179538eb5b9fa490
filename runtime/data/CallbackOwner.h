#pragma once

#include <cassert>
#include <memory>

namespace rt {

class CallbackOwner;

// Tells whether an owner is still alive. An OwnerRef stays valid after the owner was destroyed, unlike a raw pointer.
class OwnerRef {
public:
    OwnerRef() = default;
    bool isAlive() const { return aliveFlag_ && *aliveFlag_; }
    explicit operator bool() const { return isAlive(); }
    // true if both objects refer to the same owner, even if that owner has ended
    bool operator==(const OwnerRef&) const = default;

private:
    friend class CallbackOwner;
    explicit OwnerRef(std::shared_ptr<const bool> life) : aliveFlag_(std::move(life)) {}
    std::shared_ptr<const bool> aliveFlag_;
};

// Base class of all objects that register callbacks. After an owner has ended, the callbacks of its timers, tweens, listeners and
// requests are no longer called.
class CallbackOwner {
public:
    CallbackOwner() : aliveFlag_(std::make_shared<bool>(true)) {}
    CallbackOwner(const CallbackOwner&) : CallbackOwner() {}
    CallbackOwner& operator=(const CallbackOwner&) { return *this; }
    virtual ~CallbackOwner() { *aliveFlag_ = false; }

    bool isAlive() const { return *aliveFlag_; }
    OwnerRef weakRef() const { return OwnerRef(aliveFlag_); }

protected:
    void stopCallbacks() { *aliveFlag_ = false; } // call this if the owner's callbacks must stop before the owner is destroyed

private:
    std::shared_ptr<bool> aliveFlag_;
};

// Use this owner for callbacks that must always be called.
CallbackOwner* permanentCallbackOwner();

inline OwnerRef weakRefOf(const CallbackOwner* owner) {
    assert(owner && "a callback needs an owner; use permanentCallbackOwner() if it must always be called");
    return owner ? owner->weakRef() : OwnerRef();
}

// Keeps an object in memory until the end of the game step. Needed if a function of the object may still be running.
void releaseLater(std::shared_ptr<const void> object);
void freeUnusedObjects(); // for the main loop: frees the objects that were passed to releaseLater()

// A pointer to an object derived from CallbackOwner. Becomes null when the object ends.
template <class T>
class Weak {
public:
    Weak() = default;
    Weak(T* object) : object_(object), weakRef_(object ? object->weakRef() : OwnerRef()) {}
    T* get() const { return weakRef_ ? object_ : nullptr; }
    T* operator->() const { return get(); }
    explicit operator bool() const { return get() != nullptr; }

private:
    T* object_ = nullptr;
    OwnerRef weakRef_;
};

} // namespace rt
