#pragma once

#include "social/mail/FacebookPermissionManager.h"
#include "social/mail/PermissionDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Asks the player to let the game see who his friends are.
class FacebookUserFriendsPermissionDialog : public SingleDialog<FacebookUserFriendsPermissionDialog, PermissionDialog> {
protected:
    Wording wording() const override {
        return {.permission = FacebookPermissionManager::USER_FRIENDS,
                .reportedAs = "friend_list",
                .title = "accept_friendlist_1",
                .request = "accept_friendlist_2",
                .reasons = {"free_life_fb_mob", "beat_friend_fb_mob", "accept_friendlist_5"}};
    }
};

} // namespace hollyfen
