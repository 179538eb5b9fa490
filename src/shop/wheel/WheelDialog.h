#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class WheelDialog : public UnbuiltDialog<WheelDialog> {
public:
    static inline bool isRoll = false; // a paid turn is under way
    void addToShow() {}
};

} // namespace hollyfen
