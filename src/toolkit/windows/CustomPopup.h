#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// A notice of one line that closes itself.
class CustomPopup : public SingleDialog<CustomPopup> {
public:
    void showMessage(const std::string& text);

protected:
    std::string parseUIClass() const override { return "CustomPopup"; }
    void fill() override { setTextOf("text", text_); }
    void onShowCompleteHandler() override;

private:
    void stay(); // long enough to be read

    std::string text_;
    rt::TimerId end_ = 0;
};

} // namespace hollyfen
