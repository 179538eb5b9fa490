#include "toolkit/buttons/BaseCheckBox.h"

namespace hollyfen {

void BaseCheckBox::parse(ParseRecordPtr record) {
    Button::parse(std::move(record));
    overrideFrameLabel = false;
    isToggle_ = true;
}

void BaseCheckBox::showOnly(const char* frame) {
    setFrame(frame);
    disabled_ = false;
}

void BaseCheckBox::onTouch(rt::TouchEvent& event) {
    if (!disabled_) return;
    const rt::Touch& touch = event.touch;
    if (event.left || touch.cancelled) {
        rest();
        showSelection();
    } else if (event.hovers() && !isOver) {
        isOver = true;
        if (animated) aniOver();
    } else if (event.began() && !isDown) {
        if (animated) aniDown();
        isDown = true;
        pressPoint = touch.global;
    } else if (event.moved() && isDown && draggedFar(touch)) {
        rest();
    } else if (event.ended() && isDown) {
        if (animated) aniUp(false);
        isDown = false;
        isSelected_ = !isSelected_;
        showSelection();
        if (hitArea().contains(toLocal(touch.global))) click();
    }
}

} // namespace hollyfen
