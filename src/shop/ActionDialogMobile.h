#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// The carousel of sale items. Not built yet.
class ActionDialogMobile : public UnbuiltDialog<ActionDialogMobile> {
public:
    static inline bool ActionDialogMobileOnScreen = false;
};

} // namespace hollyfen
