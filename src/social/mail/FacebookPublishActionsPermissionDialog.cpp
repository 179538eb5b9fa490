#include "social/mail/FacebookPublishActionsPermissionDialog.h"

#include "base/lang/TextKey.h"
#include "social/PellSocApi.h"
#include "social/mail/FacebookPermissionManager.h"
#include "social/mail/PostingManager.h"

namespace hollyfen {

void FacebookPublishActionsPermissionDialog::show() {
    if (PellSocApi::isFb()) return SingletonDialog::show();
    if (PellSocApi::isRUSoc())
        PostingManager::sendPendingPost();
    else
        PostingManager::resetPostData();
    destruct(); // only Facebook needs this window
}

PermissionDialog::RequestedPermission FacebookPublishActionsPermissionDialog::requestedPermission() const {
    return {.permission = FacebookPermissionManager::PUBLISH_ACTIONS,
            .nameOnServer = "publish_action",
            .title = "accept_post_1"_text,
            .requestText = "accept_post_2"_text,
            .permissionReasons = {"accept_friendlist_3"_text, "accept_friendlist_4"_text, "accept_friendlist_5"_text}};
}

} // namespace hollyfen
