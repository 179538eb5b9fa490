#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// The same, for who owns the amulet of the frozen heart. Not built yet.
class QuitLevelWithAmuletDialog : public UnbuiltDialog<QuitLevelWithAmuletDialog> {
public:
    static inline bool onScreenNow = false;
};

} // namespace hollyfen
