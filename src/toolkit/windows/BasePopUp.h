#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// A window that appears above all other windows and does not wait in the queue.
class BasePopUp : public Dialog {
public:
    bool onScreen() const override { return currentState() != CREATED && !closed(); } // true as soon as `show` was called
    void show() override;
    void hide() override;
    void destruct() override;

protected:
    void onHideCompleteHandler() override; // does not call `onHideComplete`

private:
    void showWithDelay();
    void endHide() override;

    std::weak_ptr<rt::DelayedCall> pendingShow_;
};

} // namespace hollyfen
