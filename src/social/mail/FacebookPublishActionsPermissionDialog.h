#pragma once

#include "social/mail/PermissionDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Asks for the permission to publish a prepared post on the player's wall. If the player closes the window without an answer, the
// post keeps waiting.
class FacebookPublishActionsPermissionDialog : public SingleDialog<FacebookPublishActionsPermissionDialog, PermissionDialog> {
public:
    // Shows the window only on Facebook. VK, OK and Mail.ru need no permission, so the post is sent immediately. A guest's post
    // is discarded.
    void show() override;

protected:
    Wording wording() const override;
    bool alwaysNext() const override { return true; }
};

} // namespace hollyfen
