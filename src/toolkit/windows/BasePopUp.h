#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// A window that comes over whatever is on screen, without the queue, and hands the screen back when it closes.
class BasePopUp : public Dialog {
public:
    void show() override;
    void hide() override;
    void destruct() override;

protected:
    void onHideCompleteHandler() override;

private:
    void showWithDelay();
    void onHideTweenComplete();

    std::weak_ptr<rt::DelayedCall> pendingShowing_;
};

} // namespace hollyfen
