#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// The prize of the wheel. Not built yet.
class WheelOfFortunePopup : public UnbuiltDialog<WheelOfFortunePopup> {
public:
    static inline bool WheelOfFortunePopupOnSreen = false;
};

} // namespace hollyfen
