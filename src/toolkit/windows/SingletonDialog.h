#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// Base class for windows of which there is only one at a time. If the window is already closing, `getInstance` creates a new one.
template <class T, class Base = Dialog>
class SingletonDialog : public Base {
public:
    using Base::Base;

    // Call `getInstance` only to show the window, because creating a window freezes the map.
    static T& getInstance() { return hasInstance() ? *instance_ : createAnother(); }
    static T& instance() { return getInstance(); }
    static T* existingInstance() { return instance_.get(); } // the window, even if it is closing; null: none
    static bool hasInstance() {
        return instance_ && !instance_->isClosingOrClosed();
    } // true if the window exists and is not closing
    // Returns true from the call of `show` until the window starts to close.
    static bool isOpen() { return hasInstance() && instance_->currentState() != Dialog::CREATED; }
    static bool isOnScreen() { return instance_ && instance_->Dialog::onScreen(); }
    static void hideIfOpen() {
        if (hasInstance()) static_cast<Dialog&>(*instance_).hide();
    }

    void destruct() override {
        const auto self = this->template sharedPointer<Dialog>();
        Base::destruct();
        if (instance_ == self) instance_ = nullptr;
    }

protected:
    static T& createAnother() { return *(instance_ = rt::make<T>()); } // creates a new window, without closing the old window

private:
    static inline std::shared_ptr<T> instance_;
};

} // namespace hollyfen
