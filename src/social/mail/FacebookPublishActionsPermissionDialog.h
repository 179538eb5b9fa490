#pragma once

#include "social/mail/PermissionDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Asks for the permission to publish posts on the player's wall. If a post is waiting in PostingManager, the post is sent when
// the player has granted the permission. If the player closes the window without an answer, the post keeps waiting.
class FacebookPublishActionsPermissionDialog : public SingleDialog<FacebookPublishActionsPermissionDialog, PermissionDialog> {
public:
    // Shows the window if the player is on Facebook. VK, OK and Mail.ru need no permission, so the waiting post is sent
    // immediately and the window is not shown. A guest's post is discarded.
    void show() override;

protected:
    Wording wording() const override;
    bool alwaysNext() const override { return true; }
};

} // namespace hollyfen
