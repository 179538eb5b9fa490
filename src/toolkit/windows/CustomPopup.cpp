#include "toolkit/windows/CustomPopup.h"

namespace hollyfen {

void CustomPopup::showMessage(const std::string& text) {
    text_ = text;
    if (!isOpen()) return show();
    rebuildWindow();                                 // shows the new text
    if (currentState() == SHOWED) closeAfterPause(); // restarts the timer
}

void CustomPopup::closeAfterPause() {
    rt::timers().cancel(closeTimer_);
    // Call `hide` every second until the window closes, because `hide` does nothing while another window is first in the queue.
    closeTimer_ = rt::timers().everyMilliseconds(1000, this, [this] { hide(); });
}

void CustomPopup::onShowCompleteHandler() {
    closeAfterPause();
    Dialog::onShowCompleteHandler();
}

} // namespace hollyfen
