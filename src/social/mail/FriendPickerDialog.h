#pragma once

#include "social/SocApiUser.h"
#include "social/mail/ListDialog.h"

namespace hollyfen {

// Lets the player tick friends and sends one request to all of them. The ticks are stored in `UserIdSelector`, which is cleared
// when the window is created and when it is disposed.
class FriendPickerDialog : public ListDialog {
public:
    void destruct() override;

protected:
    struct Wording {
        const char *title, *description, *nobody; // text keys
        const char* picture;                      // name of the child that is shown as the picture
    };
    virtual Wording wording() const = 0;
    virtual SocApiUsers candidates() const = 0;
    virtual void send(const SocApiUsers& chosen) = 0; // called once, after the window has begun to close
    static std::vector<std::string> idsOf(const SocApiUsers& friends);

    std::string parseUIClass() const override { return byOrientation("FriendPickerPort", "FriendPickerLand"); }
    void created() override;
    void fill() override;

private:
    void showFriends();
    void showChoice();
    SocApiUsers chosen() const;
    void onSend();

    SocApiUsers friends_; // in the order of the rows
};

} // namespace hollyfen
