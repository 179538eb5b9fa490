#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// A window that shows one line of text and closes by itself.
class CustomPopup : public SingletonDialog<CustomPopup> {
public:
    void showMessage(const std::string& text);

protected:
    std::string parseUIClass() const override { return "CustomPopup"; }
    void fillLayout() override { setTextOf("text", text_); }
    void onShowCompleteHandler() override;

private:
    void closeAfterPause(); // keeps the window open for another second, and then closes it

    std::string text_;
    rt::TimerId closeTimer_ = 0;
};

} // namespace hollyfen
