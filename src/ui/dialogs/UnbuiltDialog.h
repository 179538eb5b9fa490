#pragma once

#include <functional>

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
};

} // namespace hollyfen
