#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Asks whether to leave the level. Not built yet.
class QuitLevelDialog : public UnbuiltDialog<QuitLevelDialog> {
public:
    static inline bool onScreenNow = false;
};

} // namespace hollyfen
