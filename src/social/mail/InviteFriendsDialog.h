#pragma once

#include "social/FriendsManager.h"

namespace hollyfen {

// Only tells whether there are friends to invite. The window that invites them is `InviteRequestDialogMobile`.
struct InviteFriendsDialog {
    static bool canShow() { return !FriendsManager::instance().notInAppFriends().empty(); }
};

} // namespace hollyfen
