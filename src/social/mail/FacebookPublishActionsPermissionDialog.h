#pragma once

#include "social/mail/PermissionDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Asks for the permission to publish posts on the player's wall. Then PostingManager sends the waiting post.
class FacebookPublishActionsPermissionDialog : public SingleDialog<FacebookPublishActionsPermissionDialog, PermissionDialog> {
public:
    // Shows the window on Facebook. Other social networks need no permission: the post is sent immediately.
    void show() override;

protected:
    Wording wording() const override;
    bool alwaysNext() const override { return true; }
};

} // namespace hollyfen
