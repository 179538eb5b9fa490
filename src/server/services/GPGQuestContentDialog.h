#pragma once

#include "social/mail/GiftContentDialog.h"

namespace hollyfen {

// Shows the reward for a quest of the device's game services.
class GPGQuestContentDialog : public GiftContentDialog {
public:
    using GiftContentDialog::GiftContentDialog;

protected:
    std::string header() const override;
    void onAccept() override;
};

} // namespace hollyfen
