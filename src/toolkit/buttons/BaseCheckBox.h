#pragma once

#include "toolkit/buttons/Button.h"

namespace hollyfen {

// A check box with three pictures: empty, green and red. Attention: `disabled` has the opposite meaning here. The player cannot
// tick the box after `setDisabled(false)`.
class BaseCheckBox : public Button {
public:
    using Button::Button;
    static constexpr const char* NONE = "1";
    static constexpr const char* GREEN = "2";
    static constexpr const char* RED = "3";

    // These functions also lock the box, so that the player cannot tick it.
    void setNone() { showFrameAndLock(NONE); }
    void setGreen() { showFrameAndLock(GREEN); }
    void setRed() { showFrameAndLock(RED); }
    void setDisabled(bool on) override { disabled_ = on; }

protected:
    void parse(LayoutRecordPtr record = {}) override;
    void onTouch(rt::TouchEvent& event) override;

private:
    void showFrameAndLock(const char* frame);
    void showSelection() { setFrame(isSelected_ ? GREEN : NONE); }
};

} // namespace hollyfen
