#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// Base class for windows that exist only once at a time. `getInstance` creates the window if there is none. If the existing
// window is already closing, `getInstance` creates a new one, which appears after it.
template <class T, class Base = Dialog>
class SingleDialog : public Base {
public:
    using Base::Base;

    // Call this only to show the window, because creating a window freezes the scene.
    static T& getInstance() { return hasInstance() ? *instance_ : another(); }
    static T& instance() { return getInstance(); }
    static T* existing() { return instance_.get(); }                        // null if there is none; the window may be closing
    static bool hasInstance() { return instance_ && !instance_->closed(); } // true if `getInstance` would not create a new window
    // True from the call of `show` until the window closes.
    static bool isOpen() { return hasInstance() && instance_->currentState() != Dialog::CREATED; }
    static bool isOnScreen() { return instance_ && instance_->Dialog::onScreen(); }
    static void hideIfAny() {
        if (hasInstance()) static_cast<Dialog&>(*instance_).hide();
    }

    void destruct() override {
        const auto self = this->template shared<Dialog>();
        Base::destruct();
        if (instance_ == self) instance_ = nullptr;
    }

protected:
    static T& another() { return *(instance_ = rt::make<T>()); } // creates a new window; the previous one continues independently

private:
    static inline std::shared_ptr<T> instance_;
};

} // namespace hollyfen
