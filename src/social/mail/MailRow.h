#pragma once

#include "social/mail/FriendAvatar.h"

namespace hollyfen {

struct Gift;
struct Letter;

// A row of the mail window, for one letter or gift. It shows the sender, a description and the button "btnAccept".
class MailRow : public Container {
public:
    explicit MailRow(const Letter& letter);
    explicit MailRow(const Gift& gift);
    void setVisible(bool on) override;

    struct Wording {
        const char *messageKey, *buttonKey; // keys of the texts
        const char* pictureName;            // name of the picture in the layout; the layout's other pictures are hidden
    };

protected:
    std::string parseUIClass() const override { return "MailRow"; }
    void onCreated() override;

private:
    MailRow(const std::string& senderId, const Wording& wording);

    const std::string senderName_;
    const Wording wording_;
    FriendAvatar avatar_;
};

} // namespace hollyfen
