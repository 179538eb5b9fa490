#pragma once

#include "social/FriendsManager.h"

namespace hollyfen {

// It has no window, and nothing opens one: friends are invited by `InviteRequestDialogMobile`.
struct InviteFriendsDialog {
    static bool canShow() { return !FriendsManager::instance().notInAppFriends().empty(); } // there is somebody to invite
};

} // namespace hollyfen
