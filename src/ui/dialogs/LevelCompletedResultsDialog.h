#pragma once

#include "data/Event.h"
#include "ui/dialogs/Dialog.h"
#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

class Game;

// Stars and score of a won level. Not built yet.
class LevelCompletedResultsDialog : public UnbuiltDialog<LevelCompletedResultsDialog>, public rt::Dispatcher {
public:
    std::function<void()> onComplete; // once, when the last star has come
    void showAtEnd(int, const std::shared_ptr<Game>&) {
        rt::timers().after(1000, rt::forever(), [this] {
            dispatch(Dialog::WAS_SHOWN);
            if (const auto call = std::exchange(onComplete, nullptr)) call();
        });
    }
};

} // namespace hollyfen
