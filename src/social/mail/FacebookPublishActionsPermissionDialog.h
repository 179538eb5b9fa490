#pragma once

#include "social/mail/PermissionDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Stands between a prepared post and the player's wall. Closed without an answer, it leaves the post waiting.
class FacebookPublishActionsPermissionDialog : public SingleDialog<FacebookPublishActionsPermissionDialog, PermissionDialog> {
public:
    void show() override; // only Facebook has a permission to ask for: on the other networks the post goes out at once

protected:
    Wording wording() const override;
    bool alwaysNext() const override { return true; }
};

} // namespace hollyfen
