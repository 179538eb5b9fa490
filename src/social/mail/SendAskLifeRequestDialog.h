#pragma once

#include "social/mail/FriendPickerDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Asks friends who play for a life.
class SendAskLifeRequestDialog : public SingleDialog<SendAskLifeRequestDialog, FriendPickerDialog> {
protected:
    Wording wording() const override { return {"ask_life_title", "ask_life_desc", "nobody_to_ask", "life"}; }
    SocApiUsers candidates() const override;
    void send(const SocApiUsers& chosen) override;
};

} // namespace hollyfen
