#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/data/Event.h"

#include <functional>
#include <utility>

namespace hollyfen {

// What a SingleDialog answers. The dialogs that nobody has built stand on it: they are never on the screen. Not built yet.
template <class T>
class UnbuiltDialog : public rt::Dispatcher {
public:
    static T& getInstance() {
        static T dialog;
        return dialog;
    }
    static T& instance() { return getInstance(); }
    static bool hasInstance() { return false; }
    static T* existing() { return nullptr; }
    static bool isOpen() { return false; }
    static bool isOnScreen() { return false; }
    static void hideIfAny() {}

    bool onScreen() const { return false; }
    bool showing() const { return false; }
    bool hiding() const { return false; }
    bool closed() const { return false; }
    std::function<void()> onHideComplete;
    void show() {}
    void showShifted() {}
    void showNext() {}
    void hide() {}
    void hideForced() {}
    void onBack() {}

protected:
    // Shown and closed by the player at once: whoever waits for its end goes on.
    void passBy() {
        rt::timers().after(1000, rt::forever(), [this] {
            if (const auto call = std::exchange(onHideComplete, nullptr)) call();
        });
    }
};

} // namespace hollyfen
