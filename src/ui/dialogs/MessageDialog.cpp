/*
 * Shows a title and a text with an ok button, one box per message. showMessage stores the texts
 * and callbacks, fills the controls and shows the box. The stored texts let recreate fill the box
 * a second time.
 */
#include "ui/dialogs/MessageDialog.h"

#include "lang/LangManager.h"
#include "ui/buttons/Button.h"
#include "ui/containers/DialogHeader.h"

namespace hollyfen {

MessageDialog& MessageDialog::getInstance() {
    if (!instance || instance->disposed()) instance = rt::make<MessageDialog>();
    return *instance;
}

void MessageDialog::showMessage(const std::string& title, const std::string& text, std::function<void()> onOk, std::function<void()> onClose) {
    title_ = title, text_ = text;
    onOk_ = std::move(onOk), onClose_ = std::move(onClose);
    fill();
    show();
    instance.reset(); // the next message gets its own box, also when this one still waits
}

void MessageDialog::fill() {
    getChild<DialogHeader>("header").setLabel(title_);
    getChild<rt::Text>("tfText").setText(text_);
    auto& ok = getChild<Button>("btnShare");
    ok.setLabel(LangManager::getText("button_ok"));
    ok.on(Button::TRIGGERED, this, &MessageDialog::onOkTriggered);
}

void MessageDialog::recreate() {
    Dialog::recreate();
    fill();
}

// onOk_ runs before the box hides and stays stored, unlike onClose_.
void MessageDialog::onOkTriggered() {
    if (onOk_) onOk_();
    hide();
}

void MessageDialog::onCloseTriggeredHandler() {
    // Emptied before the call, so a second close cannot run it again.
    if (const auto call = std::exchange(onClose_, {})) call();
    Dialog::onCloseTriggeredHandler();
}

} // namespace hollyfen
