#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// A window that shows a message with a title and an OK button. Each call of `showMessage` opens a separate window.
class MessageDialog : public SingletonDialog<MessageDialog> {
public:
    void showMessage(const std::string& title = {}, const std::string& text = {}, std::function<void()> onOk = {},
                     std::function<void()> onClose = {});

protected:
    std::string parseUIClass() const override { return "PopupSeeYouMobile"; }
    void fillLayout() override;
    bool closesWithScreen() const override { return false; }
    void onCloseTriggeredHandler() override;

private:
    void onOkTriggered();

    std::string title_, text_;
    std::function<void()> onOk_, onClose_;
};

} // namespace hollyfen
