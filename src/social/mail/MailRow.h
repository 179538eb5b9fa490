#pragma once

#include "social/mail/FriendPortrait.h"

namespace hollyfen {

struct Gift;
struct Letter;

// One piece of mail: who sends it, what it is, and the button "btnAccept".
class MailRow : public Container {
public:
    explicit MailRow(const Letter& letter);
    explicit MailRow(const Gift& gift);
    void setVisible(bool on) override;

    struct Wording {
        const char *line, *button; // keys of texts
        const char* picture;       // the child that is shown
    };

protected:
    std::string parseUIClass() const override { return "MailRow"; }
    void created() override;

private:
    MailRow(const std::string& senderId, const Wording& wording);

    const std::string sender_;
    const Wording wording_;
    FriendPortrait portrait_;
};

} // namespace hollyfen
