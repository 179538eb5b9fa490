#pragma once

#include "social/mail/GiftContentDialog.h"

namespace hollyfen {

// Shows the reward for a completed quest. This dialog is only for quests from the device's game services (see the class `GP`),
// not for the game's own quests.
class GPGQuestContentDialog : public GiftContentDialog {
public:
    using GiftContentDialog::GiftContentDialog;

protected:
    std::string headerText() const override;
    void onAccept() override;
};

} // namespace hollyfen
