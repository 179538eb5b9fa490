#pragma once

#include <cassert>
#include <memory>

namespace rt {

class Owner;

// A handle that turns empty when its owner ends. Keep one instead of a raw pointer whenever the other side may go first.
class OwnerRef {
public:
    OwnerRef() = default;
    bool alive() const { return life_ && *life_; }
    explicit operator bool() const { return alive(); }
    // The same owner in the same life, whether that has ended or not.
    bool operator==(const OwnerRef&) const = default;

private:
    friend class Owner;
    explicit OwnerRef(std::shared_ptr<const bool> life) : life_(std::move(life)) {}
    std::shared_ptr<const bool> life_;
};

// Whatever asks to be called later: display objects, dialogs, managers. When it ends, every timer, tween, listener and request
// that names it is dropped without a call. `end()` does that before the memory goes; it may be called more than once.
class Owner {
public:
    Owner() : life_(std::make_shared<bool>(true)) {}
    Owner(const Owner&) : Owner() {}
    Owner& operator=(const Owner&) { return *this; }
    virtual ~Owner() { *life_ = false; }

    bool alive() const { return *life_; }
    OwnerRef ref() const { return OwnerRef(life_); }

protected:
    void end() { *life_ = false; }

private:
    std::shared_ptr<bool> life_;
};

// The owner of calls that must happen whatever closes meanwhile. It lives for the whole run.
Owner* forever();

inline OwnerRef refOf(const Owner* owner) {
    assert(owner && "a later call without an owner; forever() owns those that must always happen");
    return owner ? owner->ref() : OwnerRef();
}

// Nothing is deleted in the middle of a frame, because the running code may belong to the very object: hand over the last pointer
// here, and the memory goes at the end of the frame.
void releaseLater(std::shared_ptr<const void> object);
void releaseNow(); // for the frame loop

// A pointer that reads as null once the object has ended.
template <class T>
class Weak {
public:
    Weak() = default;
    Weak(T* object) : object_(object), ref_(object ? object->ref() : OwnerRef()) {}
    T* get() const { return ref_ ? object_ : nullptr; }
    T* operator->() const { return get(); }
    explicit operator bool() const { return get() != nullptr; }

private:
    T* object_ = nullptr;
    OwnerRef ref_;
};

} // namespace rt
