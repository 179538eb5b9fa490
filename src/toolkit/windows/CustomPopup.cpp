#include "toolkit/windows/CustomPopup.h"

namespace hollyfen {

void CustomPopup::showMessage(const std::string& text) {
    text_ = text;
    if (!isOpen()) return show();
    recreate();
    if (currentState() == SHOWED) stay();
}

void CustomPopup::stay() {
    rt::timers().cancel(end_);
    // Call `hide` every second until the window closes, because `hide` does nothing while another window is first in the queue.
    end_ = rt::timers().every(1000, this, [this] { hide(); });
}

void CustomPopup::onShowCompleteHandler() {
    stay();
    Dialog::onShowCompleteHandler();
}

} // namespace hollyfen
