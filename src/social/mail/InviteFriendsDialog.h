#pragma once

#include "social/FriendsManager.h"

namespace hollyfen {

// Tells whether the player has friends who can be invited to the game. This is not a window, see `InviteRequestDialogMobile`.
struct InviteFriendsDialog {
    static bool canShow() { return !FriendsManager::instance().notInAppFriends().empty(); }
};

} // namespace hollyfen
