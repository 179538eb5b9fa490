/*
 * Gives callers one shared loading panel whose show, hide and content calls draw nothing. Of its
 * calls, the WithoutCook pair changes a flag, shownWithoutCook.
 */
#pragma once

#include "display/Sprite.h"
#include "display/Text.h"

#include <functional>
#include <memory>

namespace hollyfen {

// The loading screen, and the spinner over everything while a request runs. Not built yet.
class LevelLoadingPanel : public rt::Sprite {
public:
    static constexpr const char* WAS_HIDEN = "wasHiden";
    static inline bool onScreen = false, shownWithoutCook = false, superImmortal = false;
    static LevelLoadingPanel& getInstance() {
        static const auto panel = rt::make<LevelLoadingPanel>();
        return *panel;
    }
    void setLoadingTextField(std::shared_ptr<rt::Text>) {}
    void createContent() {}
    // The callback runs before show returns, not in some later frame, so the caller must have its
    // state ready before calling. An empty callback is skipped.
    void show(std::function<void()> callback = {}, int = 0, bool = false) {
        if (callback) callback();
    }
    void hide() {}
    void hideNow() {}
    void showWithoutCook(bool = false) { shownWithoutCook = true; }
    void hideWithoutCook(bool = false) { shownWithoutCook = false; }
    void showSuperImmortalSpinner() {}
    void hideSuperImmortalSpinner() {}
};

} // namespace hollyfen
