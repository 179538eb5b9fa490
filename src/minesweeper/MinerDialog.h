#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// The lobby of the mini-game. Not built yet.
class MinerDialog : public UnbuiltDialog<MinerDialog> {
public:
    static inline bool isShowing = false, isShown = false;
};

} // namespace hollyfen
