#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// A notice of one line that closes itself.
class CustomPopup : public Dialog {
public:
    static CustomPopup& getInstance();
    void showMessage(const std::string& text);
    void recreate() override;

protected:
    std::string parseUIClass() const override { return "CustomPopup"; }
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;

private:
    static inline std::shared_ptr<CustomPopup> instance;
    std::string text_;
    rt::TimerId closing_ = 0;
};

} // namespace hollyfen
