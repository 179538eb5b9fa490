#pragma once

#include "runtime/data/Value.h"
#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class BossIntroDialog : public UnbuiltDialog<BossIntroDialog> {
public:
    static inline bool BossIntroDialogOnScreen = false;
    void startNewGame(const rt::Value&) {} // record with `id`
};

} // namespace hollyfen
