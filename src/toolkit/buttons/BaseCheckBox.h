#pragma once

#include "toolkit/buttons/Button.h"

namespace hollyfen {

// A box with three pictures: none, green and red. `disabled` means that the player may change it: true on a new one. Set to one
// of its pictures it only shows a state.
class BaseCheckBox : public Button {
public:
    using Button::Button;
    static constexpr const char* NONE = "1";
    static constexpr const char* GREEN = "2";
    static constexpr const char* RED = "3";

    void setNone() { showOnly(NONE); }
    void setGreen() { showOnly(GREEN); }
    void setRed() { showOnly(RED); }
    void setDisabled(bool on) override { disabled_ = on; }

protected:
    void parse(ParseRecordPtr record = {}) override;
    void onTouch(rt::TouchEvent& event) override;

private:
    void showOnly(const char* frame);
    void showSelection() { setFrame(isSelected_ ? GREEN : NONE); }
};

} // namespace hollyfen
