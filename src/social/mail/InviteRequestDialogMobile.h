#pragma once

#include "base/lang/TextKey.h"
#include "social/mail/FriendPickerDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Lets the player invite friends who do not play the game yet.
class InviteRequestDialogMobile : public SingletonDialog<InviteRequestDialogMobile, FriendPickerDialog> {
protected:
    Wording wording() const override { return {"invite_title"_text, "invite_desc"_text, "nobody_to_invite"_text, "letter"}; }
    SocApiUsers possibleRecipients() const override;
    void sendRequests(const SocApiUsers& chosen) override;
};

} // namespace hollyfen
