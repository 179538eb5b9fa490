#pragma once

#include "display/Sprite.h"

#include <memory>
#include <vector>

namespace hollyfen {

// Not built yet.
class Dialog : public rt::Sprite {
public:
    static inline std::vector<std::shared_ptr<Dialog>> queue; // the first is the one on the screen
    static inline Dialog* popup = nullptr;                    // lies over it
    bool onScreen = false, showing = false, hiding = false;

    static const std::shared_ptr<rt::Sprite>& layer() {
        static const auto sprite = rt::make<rt::Sprite>();
        return sprite;
    }
    static bool hasAnyDialog() { return false; }
    static void resizeLayer() {}
    static void cleanAll() {}
    static void hideAll() {}
    virtual void show() {}
    virtual void hide() {}
    virtual void hideForced() {}
    virtual void onBack() {}
};

} // namespace hollyfen
