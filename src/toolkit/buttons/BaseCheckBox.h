#pragma once

#include "toolkit/buttons/Button.h"

namespace hollyfen {

// A check box with three pictures: empty, green and red. Attention: `disabled` has the opposite meaning here. The player can only
// tick the box while disabled() returns true.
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
    void setDisabled(bool isDisabled) override { disabled_ = isDisabled; }

protected:
    void buildFromLayout(LayoutRecordPtr record = {}) override;
    void onTouch(rt::TouchEvent& event) override;

private:
    // Called when the player releases the box. If the finger is slightly beside the box, the tick also changes, but this is not a
    // click.
    void toggleTick(const rt::Touch& touch);
    void showFrameAndLock(const char* frame);
    void showSelection() { setFrame(isSelected_ ? GREEN : NONE); }
    bool isLocked() const { return !disabled_; } // true if the player cannot tick the box, see the comment of the class
};

} // namespace hollyfen
