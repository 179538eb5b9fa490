#pragma once

#include "social/mail/PermissionDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Asks for the permission to publish posts on the player's wall. If the player agrees,
// the post that waits in PostingManager is sent.
class FacebookPublishActionsPermissionDialog : public SingletonDialog<FacebookPublishActionsPermissionDialog, PermissionDialog> {
public:
    // Shows the window only on Facebook. The other social networks need no permission, so the post is sent immediately.
    void show() override;

protected:
    RequestedPermission requestedPermission() const override;
    bool isAlwaysNextInQueue() const override { return true; }
};

} // namespace hollyfen
