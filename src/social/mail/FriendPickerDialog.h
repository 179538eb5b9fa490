#pragma once

#include "social/SocApiUser.h"
#include "social/mail/ListDialog.h"

namespace hollyfen {

// Friends to tick, and one request to all who are. The ticks are those of `UserIdSelector`: none when it opens or has closed.
class FriendPickerDialog : public ListDialog {
public:
    void destruct() override;

protected:
    struct Wording {
        const char *title, *description, *nobody; // keys of texts
        const char* picture;                      // the child that is shown
    };
    virtual Wording wording() const = 0;
    virtual SocApiUsers candidates() const = 0;
    virtual void send(const SocApiUsers& chosen) = 0; // once, as it closes
    static std::vector<std::string> idsOf(const SocApiUsers& friends);

    std::string parseUIClass() const override { return byOrientation("FriendPickerPort", "FriendPickerLand"); }
    void created() override;
    void fill() override;

private:
    void showFriends();
    void showChoice();
    SocApiUsers chosen() const;
    void onSend();

    SocApiUsers friends_; // as the rows stand
};

} // namespace hollyfen
