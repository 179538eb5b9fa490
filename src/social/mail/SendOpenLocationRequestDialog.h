#pragma once

#include "base/lang/TextKey.h"
#include "social/mail/FriendPickerDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Lets the player choose friends who play the game, and asks them to help open the gate to the next location on the map.
class SendOpenLocationRequestDialog : public SingletonDialog<SendOpenLocationRequestDialog, FriendPickerDialog> {
protected:
    Wording wording() const override { return {"ask_unlock_title"_text, "ask_unlock_desc"_text, "nobody_to_ask"_text, "gate"}; }
    SocApiUsers possibleRecipients() const override;
    void sendRequests(const SocApiUsers& chosen) override;
    void fillLayout() override;
};

} // namespace hollyfen
