#pragma once

#include "social/FriendsManager.h"

namespace hollyfen {

// Tells whether the player has friends who can be invited to the game. The window for invitations is `InviteRequestDialogMobile`.
struct InviteFriendsDialog {
    static bool canShow() { return !FriendsManager::instance().notInAppFriends().empty(); }
};

} // namespace hollyfen
