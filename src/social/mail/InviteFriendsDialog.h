#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class InviteFriendsDialog : public UnbuiltDialog<InviteFriendsDialog> {
public:
    static bool canShow() { return false; }
};

} // namespace hollyfen
