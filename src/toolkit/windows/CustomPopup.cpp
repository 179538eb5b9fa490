#include "toolkit/windows/CustomPopup.h"

namespace hollyfen {

void CustomPopup::showMessage(const std::string& text) {
    text_ = text;
    isOpen() ? recreate() : show();
}

void CustomPopup::onShowCompleteHandler() {
    rt::timers().every(1000, this, [this] { hide(); }); // again, when another window lies over it
    Dialog::onShowCompleteHandler();
}

} // namespace hollyfen
