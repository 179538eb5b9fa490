#pragma once

#include "base/lang/TextKey.h"
#include "social/mail/FriendPickerDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Lets the player choose friends who play the game, and asks them for a life.
class SendAskLifeRequestDialog : public SingletonDialog<SendAskLifeRequestDialog, FriendPickerDialog> {
protected:
    Wording wording() const override { return {"ask_life_title"_text, "ask_life_desc"_text, "nobody_to_ask"_text, "life"}; }
    SocApiUsers possibleRecipients() const override;
    void sendRequests(const SocApiUsers& chosen) override;
};

} // namespace hollyfen
