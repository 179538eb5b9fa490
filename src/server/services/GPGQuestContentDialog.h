#pragma once

#include "social/mail/GiftContentDialog.h"

namespace hollyfen {

// Shows the reward that the player gets for a completed quest of the device's game services (see the class `GP`).
class GPGQuestContentDialog : public GiftContentDialog {
public:
    using GiftContentDialog::GiftContentDialog;

protected:
    std::string header() const override;
    void onAccept() override;
};

} // namespace hollyfen
