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
    // `hide` does nothing while another window is first in the queue. Try again every second.
    end_ = rt::timers().every(1000, this, [this] { hide(); });
}

void CustomPopup::onShowCompleteHandler() {
    stay();
    Dialog::onShowCompleteHandler();
}

} // namespace hollyfen
