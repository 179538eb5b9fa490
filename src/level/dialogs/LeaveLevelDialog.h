#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// Base class of the two dialogs that ask whether to leave the running level. The level is paused while the dialog is open, and
// continues when the player closes it. If the player leaves, the dialog for a lost level follows, or the results if the targets
// are already met.
class LeaveLevelDialog : public Dialog {
public:
    static void hideAny(); // closes whichever of the two dialogs is open
    void show() override;  // does nothing once hero mode has started

protected:
    struct Names { // names of children in the layout
        const char *title, *goOn, *leave;
    };
    virtual Names names() const = 0;
    virtual void reportLeaving();
    static bool isWon();

    void fill() override;
    void onCloseTriggeredHandler() override { goOn(); }
    void onHideCompleteHandler() override;

private:
    void goOn();
    void leave();
    void disarm();
};

} // namespace hollyfen
