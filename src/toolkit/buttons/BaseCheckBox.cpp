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
        reset();
    } else if (event.ended() && isDown) {
        isDown = false;
        if (movesWhenPressed) aniOut(); // the box returns to its normal size
        // A press that ends just beside the box also changes the tick, but only a press that ends on the box is a click.
        isSelected_ = !isSelected_;
        showSelection();
        const bool isClicked = hitArea().contains(toLocal(touch.globalPosition));
        if (isClicked) click();
    }
}

} // namespace hollyfen
