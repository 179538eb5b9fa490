#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class RateDialog : public UnbuiltDialog<RateDialog> {
public:
    static inline bool blockOrientation = false; // while the player writes
};

} // namespace hollyfen
