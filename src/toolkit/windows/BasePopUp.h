#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// A window that comes over whatever is on screen, without the queue, and hands the screen back when it closes.
class BasePopUp : public Dialog {
public:
    bool onScreen() const override { return currentState() != CREATED && !closed(); } // from the request on
    void show() override;
    void hide() override;
    void destruct() override;

protected:
    void onHideCompleteHandler() override; // calls no `onHideComplete`

private:
    void showWithDelay();
    void endHide() override;

    std::weak_ptr<rt::DelayedCall> pendingShow_;
};

} // namespace hollyfen
