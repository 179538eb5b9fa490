#include "toolkit/windows/MessageDialog.h"

#include "base/lang/LangManager.h"

namespace hollyfen {

// Opens a window with a title, a text and an OK button. `onOk` is called when the player presses this button. `onClose` is called
// when the player closes the window in another way.
void MessageDialog::showMessage(const std::string& title, const std::string& text, std::function<void()> onOk,
                                std::function<void()> onClose) {
    // If this window already shows a message, open a second window for the new message.
    const bool showsOtherMessage = currentState() != CREATED;
    if (showsOtherMessage) return createAnother().showMessage(title, text, std::move(onOk), std::move(onClose));

    // Store the message. show() calls fillLayout(), which writes it into the window.
    title_ = title;
    text_ = text;
    onOk_ = std::move(onOk);
    onClose_ = std::move(onClose);
    show();
}

void MessageDialog::fillLayout() {
    setTextOf("header", title_);
    setTextOf("tfText", text_);
    onPress("btnShare", LangManager::getText("button_ok"), [this] { onOkTriggered(); });
}

void MessageDialog::onOkTriggered() {
    if (isClosingOrClosed()) return; // the player has already closed the window
    if (onOk_) onOk_();
    hide();
}

void MessageDialog::onCloseTriggeredHandler() {
    if (isClosingOrClosed()) return;
    if (const auto call = std::exchange(onClose_, nullptr)) call(); // `onClose_` is now null, so it is called only once
    Dialog::onCloseTriggeredHandler();
}

} // namespace hollyfen
