#pragma once

#include "runtime/data/CallbackOwner.h"

#include <functional>
#include <type_traits>

namespace hollyfen {

// A callback that does nothing after its owner has been destroyed. Example: {this, [this] {...}}. A lambda without captures needs
// no owner.
template <class... Args>
class OwnedCallback {
public:
    OwnedCallback() = default;
    OwnedCallback(std::nullptr_t) {}
    OwnedCallback(const rt::CallbackOwner* owner, std::function<void(Args...)> call)
        : owner_(rt::weakRefOf(owner)), call_(std::move(call)) {}
    template <class F>
    requires std::is_convertible_v<F, void (*)(Args...)> OwnedCallback(F function)
        : OwnedCallback(rt::permanentCallbackOwner(), function) {}

    explicit operator bool() const { return call_ && owner_.isAlive(); }
    void operator()(Args... args) const {
        if (*this) call_(args...);
    }

private:
    rt::OwnerRef owner_;
    std::function<void(Args...)> call_;
};

} // namespace hollyfen
