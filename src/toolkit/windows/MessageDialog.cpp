#include "toolkit/windows/MessageDialog.h"

#include "base/lang/LangManager.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/containers/DialogHeader.h"

namespace hollyfen {

MessageDialog& MessageDialog::getInstance() { return instance && !instance->hiding ? *instance.get() : renew(); }

MessageDialog& MessageDialog::renew() {
    empty = rt::make<MessageDialog>();
    instance = empty.get();
    return *empty;
}

void MessageDialog::showMessage(const std::string& title, const std::string& text, std::function<void()> onOk,
                                std::function<void()> onClose) {
    if (std::exchange(told_, true))
        return renew().showMessage(title, text, std::move(onOk), std::move(onClose)); // also when this one still waits
    title_ = title, text_ = text;
    onOk_ = std::move(onOk), onClose_ = std::move(onClose);
    fill();
    show();
    empty.reset();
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

void MessageDialog::onOkTriggered() {
    if (hiding) return; // it has its answer
    if (onOk_) onOk_();
    hide();
}

void MessageDialog::onCloseTriggeredHandler() {
    if (hiding) return;
    if (const auto call = std::exchange(onClose_, {})) call();
    Dialog::onCloseTriggeredHandler();
}

} // namespace hollyfen
