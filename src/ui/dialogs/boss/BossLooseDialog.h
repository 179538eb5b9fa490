#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

#include <memory>

namespace hollyfen {

class Game;

// Not built yet.
class BossLooseDialog : public UnbuiltDialog<BossLooseDialog> {
public:
    std::shared_ptr<Game> game;       // the lost level
    std::function<void()> onComplete; // once, a moment after it has appeared
    void show() {
        if (const auto call = std::exchange(onComplete, nullptr)) rt::timers().after(1000, rt::forever(), call);
    }
};

} // namespace hollyfen
