#pragma once

#include "app/Display.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/UnbuiltDialog.h"

#include <memory>

namespace hollyfen {

class Game;

// The window of a lost boss level. Not built yet: it closes by itself and leads to the map.
class BossLooseDialog : public UnbuiltDialog<BossLooseDialog> {
public:
    std::shared_ptr<Game> game;       // the lost level
    std::function<void()> onClose;    // once, when the player closes it
    std::function<void()> onComplete; // once, a moment after it has appeared
    void show() {
        rt::timers().after(1000, rt::forever(), [this] {
            for (const auto& call : {std::exchange(onComplete, nullptr), std::exchange(onClose, nullptr)})
                if (call) call();
            LevelLoadingPanel::getInstance().show([] { Display::switchScreen(Display::MAP_SCREEN, {.timeout = 30}); }, 30);
        });
    }
};

} // namespace hollyfen
