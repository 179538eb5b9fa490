#include "toolkit/buttons/BaseCheckBox.h"

namespace hollyfen {

void BaseCheckBox::buildFromLayout(LayoutRecordPtr record) {
    Button::buildFromLayout(std::move(record));
    overrideFrameLabel = false;
    isToggle_ = true;
}

void BaseCheckBox::showFrameAndLock(const char* frame) {
    setFrame(frame);
    setDisabled(false); // locks the box, see the comment of the class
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
        constexpr bool clicksLater = false; // click() is called below
        if (movesWhenPressed) aniUp(clicksLater);
        isDown = false;
        // A touch that ends just beside the box also ticks it, but does not notify the listeners.
        isSelected_ = !isSelected_;
        showSelection();
        const bool endedOnBox = hitArea().contains(toLocal(touch.globalPosition));
        if (endedOnBox) click();
    }
}

} // namespace hollyfen
