#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// A window of which there is one at a time: made when somebody asks for it, gone when it has hidden. A request that comes while
// it leaves gets a new window, which follows it.
template <class T, class Base = Dialog>
class SingleDialog : public Base {
public:
    using Base::Base;

    static T& getInstance() { return hasInstance() ? *instance_ : another(); } // to show it: making one freezes the scene
    static T& instance() { return getInstance(); }
    static T* existing() { return instance_.get(); }                        // never makes one; also one that is leaving
    static bool hasInstance() { return instance_ && !instance_->closed(); } // `getInstance` would not make one
    static bool isOpen() { return hasInstance() && instance_->currentState() != Dialog::CREATED; } // asked for, and not closed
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
    static T& another() { return *(instance_ = rt::make<T>()); } // the last one goes its way

private:
    static inline std::shared_ptr<T> instance_;
};

} // namespace hollyfen
