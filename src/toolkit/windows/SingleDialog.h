#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// A window of which there is at most one: made when somebody first asks for it, gone when it has hidden. The next one is a new
// window.
template <class T, class Base = Dialog>
class SingleDialog : public Base {
public:
    static T& getInstance() {
        if (!instance_) instance_ = rt::make<T>();
        return *instance_;
    }
    static bool hasInstance() { return instance_ != nullptr; }
    void destruct() override {
        const auto self = this->template shared<Dialog>();
        Base::destruct();
        if (!this->rebuilding() && instance_ == self) instance_ = nullptr;
    }

private:
    static inline std::shared_ptr<T> instance_;
};

} // namespace hollyfen
