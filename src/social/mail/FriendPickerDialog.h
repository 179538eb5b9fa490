#pragma once

#include "social/SocApiUser.h"
#include "social/mail/ListDialog.h"

namespace hollyfen {

// A window in which the player selects friends, and sends the same request to all of them. `UserIdSelector` stores the selection.
class FriendPickerDialog : public ListDialog {
public:
    void destruct() override;

protected:
    struct Wording {
        const char *title, *description, *noFriends; // text keys
        const char* pictureName;                     // name of the picture in the layout; the layout's other pictures are hidden
    };
    virtual Wording wording() const = 0;
    virtual SocApiUsers possibleRecipients() const = 0;
    virtual void sendRequests(const SocApiUsers& chosen) = 0; // called once, when the player has pressed "Send"
    static std::vector<std::string> idsOf(const SocApiUsers& friends);

    std::string parseUIClass() const override { return byOrientation("FriendPickerPort", "FriendPickerLand"); }
    void onCreated() override;
    void fillLayout() override;

private:
    void showFriends();
    void showSelection();
    SocApiUsers selectedFriends() const;
    void onSend();

    SocApiUsers friends_; // the friends in the list, in the order of its rows
};

} // namespace hollyfen
