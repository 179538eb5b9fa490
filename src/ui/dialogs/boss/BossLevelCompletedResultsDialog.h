#pragma once

#include "data/Event.h"
#include "ui/dialogs/Dialog.h"
#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

class Game;

// The results of a won boss level. Not built yet.
class BossLevelCompletedResultsDialog : public UnbuiltDialog<BossLevelCompletedResultsDialog>, public rt::Dispatcher {
public:
    std::function<void()> _onComplete; // once, a moment after it has appeared
    void showAtEnd(int, const std::shared_ptr<Game>&) {
        rt::timers().after(1000, rt::forever(), [this] {
            dispatch(Dialog::WAS_SHOWN);
            if (const auto call = std::exchange(_onComplete, nullptr)) call();
        });
    }
};

} // namespace hollyfen
