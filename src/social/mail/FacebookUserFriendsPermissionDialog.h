#pragma once

#include "base/lang/TextKey.h"
#include "social/mail/FacebookPermissionManager.h"
#include "social/mail/PermissionDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Asks the player for the permission to read the player's list of friends on Facebook.
class FacebookUserFriendsPermissionDialog : public SingletonDialog<FacebookUserFriendsPermissionDialog, PermissionDialog> {
protected:
    RequestedPermission requestedPermission() const override {
        return {.permission = FacebookPermissionManager::USER_FRIENDS,
                .nameOnServer = "friend_list",
                .title = "accept_friendlist_1"_text,
                .requestText = "accept_friendlist_2"_text,
                .permissionReasons = {"free_life_fb_mob"_text, "beat_friend_fb_mob"_text, "accept_friendlist_5"_text}};
    }
};

} // namespace hollyfen
