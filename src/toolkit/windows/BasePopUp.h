#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// A pop-up: a window that appears in front of all other windows and does not wait in the windows' queue.
class BasePopUp : public Dialog {
public:
    // Returns true from the call of `show` until the pop-up starts to close.
    bool onScreen() const override { return currentState() != CREATED && !isClosingOrClosed(); }
    void show() override;
    void hide() override;
    void destruct() override;

protected:
    void onHideCompleteHandler() override; // unlike the function in Dialog, does not call the callback `onHideComplete`

private:
    void showNow();
    void slideIn();
    static void darkenWindowsBehind();
    void removeFromScreen();
    void finishHiding() override;
    void closeEvenIfSubclassFails();

    std::weak_ptr<rt::DelayedCall> pendingShow_;
};

} // namespace hollyfen
