#include "toolkit/buttons/BaseCheckBox.h"

namespace hollyfen {

void BaseCheckBox::parse(LayoutRecordPtr record) {
    Button::parse(std::move(record));
    overrideFrameLabel = false;
    isToggle_ = true;
}

void BaseCheckBox::showFrameAndLock(const char* frame) {
    setFrame(frame);
    disabled_ = false;
}

void BaseCheckBox::onTouch(rt::TouchEvent& event) {
    if (!disabled_) return;
    const rt::Touch& touch = event.touch;
    if (event.pointerExited || touch.cancelled) {
        reset();
        showSelection();
    } else if (event.hovers() && !isOver) {
        isOver = true;
        if (movesWhenPressed) aniOver();
    } else if (event.began() && !isDown) {
        if (movesWhenPressed) aniDown();
        isDown = true;
        pressPoint = touch.globalPosition;
    } else if (event.moved() && isDown && isDraggedFar(touch)) {
        reset();
    } else if (event.ended() && isDown) {
        if (movesWhenPressed) aniUp(false);
        isDown = false;
        isSelected_ = !isSelected_;
        showSelection();
        if (hitArea().contains(toLocal(touch.globalPosition))) click();
    }
}

} // namespace hollyfen
