#pragma once

#include "runtime/anim/Timers.h"

#include <functional>
#include <utility>

namespace hollyfen {

// What any dialog answers. The dialogs that nobody has built stand on it: they are never on the screen. Not built yet.
template <class T>
class UnbuiltDialog {
public:
    static T& getInstance() {
        static T dialog;
        return dialog;
    }
    static T& instance() { return getInstance(); }
    static bool hasInstance() { return false; }
    bool onScreen = false, showing = false, hiding = false;
    std::function<void()> onHideComplete;
    void show() {}
    void showNow() {}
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
