#pragma once

#include "social/mail/ListDialog.h"
#include "toolkit/windows/SingleDialog.h"

#include <set>

namespace hollyfen {

struct Gift;
struct Letter;

// The requests and gifts that wait for the player, a row for each. It follows them while it is open and closes with the last.
class MailDialog : public SingleDialog<MailDialog, ListDialog> {
public:
    static constexpr const char* CHANGE = "change"; // the mail is not what it was

    // Neither of them makes a window.
    static void tellChange(); // to this one, if it is open, and to the map's button
    static void removeMailsByRequestId(int requestType);

    void show() override; // not without mail

protected:
    std::string parseUIClass() const override { return byOrientation("MailDialogPort", "MailDialogLand"); }
    void fill() override;
    void onShowCompleteHandler() override;

private:
    void showMail();
    rt::DisplayPtr rowFor(const Letter& letter);
    rt::DisplayPtr rowFor(const Gift& gift);
    bool accept(const Letter& letter); // false: not now, and the player was told why

    std::set<int> opened_; // gifts whose rows wait for the server's word
};

} // namespace hollyfen
