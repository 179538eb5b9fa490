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

// Called when the player touches the check box, or moves the mouse over it. The tick changes when the player releases the box.
void BaseCheckBox::onTouch(rt::TouchEvent& event) {
    if (isLocked()) return; // the player cannot change this check box at present
    const rt::Touch& touch = event.touch;
    if (event.pointerExited || touch.cancelled) {
        // The mouse pointer has left the box, or the press was interrupted. Show the box in its normal state.
        reset();
        showSelection();
    } else if (event.pointerHovers() && !isOver) {
        // The mouse pointer has entered the box.
        isOver = true;
        if (movesWhenPressed) aniOver();
    } else if (event.began() && !isDown) {
        // A press begins. The box becomes smaller.
        if (movesWhenPressed) aniDown();
        isDown = true;
        pressPoint = touch.globalPosition;
    } else if (event.moved() && isDown && isDraggedFar(touch)) {
        // The finger was dragged far away. This ends the press, so the tick does not change.
        reset();
    } else if (event.ended() && isDown) {
        // The player releases the box.
        toggleTick(touch);
    }
}

void BaseCheckBox::toggleTick(const rt::Touch& touch) {
    isDown = false;
    if (movesWhenPressed) aniOut(); // the box returns to its normal size
    isSelected_ = !isSelected_;
    showSelection();
    if (isOnButton(touch)) click(); // as for all buttons, a click must end on the box
}

} // namespace hollyfen
