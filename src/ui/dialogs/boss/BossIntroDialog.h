#pragma once

#include "data/Value.h"
#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class BossIntroDialog : public UnbuiltDialog<BossIntroDialog> {
public:
    static inline bool BossIntroDialogOnScreen = false;
    void startNewGame(const rt::Value&) {} // record with `id`
};

} // namespace hollyfen
