#pragma once

#include "social/mail/ListDialog.h"
#include "toolkit/windows/SingleDialog.h"

#include <set>

namespace hollyfen {

struct Gift;
struct Letter;

// Lists the player's requests and gifts, one in each row. The list is updated while the window is open. The window closes when
// the list is empty.
class MailDialog : public SingleDialog<MailDialog, ListDialog> {
public:
    static constexpr const char* CHANGE = "change"; // the mail has changed

    // These functions never create the window.
    static void tellChange(); // updates the window, if it is open, and the map's mail button
    static void removeMailsByRequestId(int requestType);

    void show() override; // if there is no mail, disposes the window instead

protected:
    std::string parseUIClass() const override { return byOrientation("MailDialogPort", "MailDialogLand"); }
    void fill() override;
    void onShowCompleteHandler() override;

private:
    void showMail();
    rt::DisplayPtr rowFor(const Letter& letter);
    rt::DisplayPtr rowFor(const Gift& gift);
    // Returns false if the letter cannot be accepted now. The player is told why.
    bool accept(const Letter& letter);

    std::set<int> opened_; // ids of the gifts that the server is opening
};

} // namespace hollyfen
