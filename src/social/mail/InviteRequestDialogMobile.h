#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Picks friends to invite. Not built yet.
class InviteRequestDialogMobile : public UnbuiltDialog<InviteRequestDialogMobile> {
public:
    static inline bool fromLoose = false; // opened from a lost level
};

} // namespace hollyfen
