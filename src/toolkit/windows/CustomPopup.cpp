#include "toolkit/windows/CustomPopup.h"

#include "runtime/display/Text.h"

namespace hollyfen {

CustomPopup& CustomPopup::getInstance() {
    if (!instance || instance->disposed() || instance->hiding) instance = rt::make<CustomPopup>();
    return *instance;
}

void CustomPopup::showMessage(const std::string& text) {
    text_ = text;
    getChild<rt::Text>("text").setText(text_);
    show();
}

void CustomPopup::recreate() {
    Dialog::recreate();
    getChild<rt::Text>("text").setText(text_);
}

void CustomPopup::onShowCompleteHandler() {
    if (!closing_) closing_ = rt::timers().every(1000, this, [this] { hide(); }); // again, when another window lies over it
    Dialog::onShowCompleteHandler();
}

void CustomPopup::onHideCompleteHandler() {
    if (instance.get() == this) instance.reset();
    Dialog::onHideCompleteHandler();
}

} // namespace hollyfen
