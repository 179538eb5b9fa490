#pragma once

#include "runtime/data/Event.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

class Game;

// The results of a won boss level. Not built yet.
class BossLevelCompletedResultsDialog : public UnbuiltDialog<BossLevelCompletedResultsDialog> {
public:
    std::function<void()> onComplete_; // once, a moment after it has appeared
    void showAtEnd(int, const std::shared_ptr<Game>&) {
        rt::timers().after(1000, rt::forever(), [this] {
            dispatch(Dialog::WAS_SHOWN);
            if (const auto call = std::exchange(onComplete_, nullptr)) call();
        });
    }
};

} // namespace hollyfen
