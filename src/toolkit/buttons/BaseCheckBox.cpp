#include "toolkit/buttons/BaseCheckBox.h"

namespace hollyfen {

void BaseCheckBox::buildFromLayout(LayoutRecordPtr record) {
    Button::buildFromLayout(std::move(record));
    overrideFrameLabel = false;
    isToggle_ = true;
}

void BaseCheckBox::showFrameAndLock(const char* frame) {
    setFrame(frame);
    setDisabled(false); // locks the box, because `disabled` has the opposite meaning for check boxes
}

// The tick changes when a press ends, even if the finger is then slightly beside the box. Only a press that ends on the box also
// calls click().
void BaseCheckBox::onTouch(rt::TouchEvent& event) {
    if (isLocked()) return;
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
        reset(); // this press no longer changes the tick
    } else if (event.ended() && isDown) {
        isDown = false;
        if (movesWhenPressed) aniOut(); // the box returns to its normal size
        isSelected_ = !isSelected_;
        showSelection();
        if (isOnButton(touch)) click();
    }
}

} // namespace hollyfen
