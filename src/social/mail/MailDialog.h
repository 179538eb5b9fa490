#pragma once

#include "social/mail/ListDialog.h"
#include "toolkit/windows/SingletonDialog.h"

#include <set>

namespace hollyfen {

struct Gift;
struct Letter;

// The mail window, with the requests and gifts that friends have sent to the player. Closes when the list is empty.
class MailDialog : public SingletonDialog<MailDialog, ListDialog> {
public:
    static constexpr const char* MAIL_CHANGED = "change"; // event

    // The next two functions do not open the mail window.
    static void notifyMailChanged(); // updates the open mail window and the map's mail button
    static void removeMailsByRequestId(int requestType);

    void show() override; // if there is no mail, disposes this window and shows nothing

protected:
    std::string parseUIClass() const override { return byOrientation("MailDialogPort", "MailDialogLand"); }
    void fillLayout() override;
    void onShowCompleteHandler() override;

private:
    void showMail();
    rt::DisplayObjectPtr createRow(const Letter& letter);
    rt::DisplayObjectPtr createRow(const Gift& gift);
    // If the letter cannot be accepted at the moment, tells the player the reason and returns false.
    bool tryToAccept(const Letter& letter);

    std::set<int> openedGiftIds_; // the gifts that the player has opened in this window
};

} // namespace hollyfen
