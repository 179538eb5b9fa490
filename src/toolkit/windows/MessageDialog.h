#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// A title, a text and an OK button. Each message gets a box of its own.
class MessageDialog : public Dialog {
public:
    static MessageDialog& getInstance();
    void showMessage(const std::string& title = {}, const std::string& text = {}, std::function<void()> onOk = {},
                     std::function<void()> onClose = {});
    void recreate() override;

protected:
    std::string parseUIClass() const override { return "PopupSeeYouMobile"; }
    void onCloseTriggeredHandler() override;

private:
    void fill();
    static MessageDialog& renew();
    void onOkTriggered();

    static inline std::shared_ptr<MessageDialog> empty; // waits for its message
    static inline rt::Weak<MessageDialog> instance;     // the newest
    bool told_ = false;
    std::string title_, text_;
    std::function<void()> onOk_, onClose_;
};

} // namespace hollyfen
