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

// Called when the player touches the check box, or moves the mouse over it. When a press ends, the tick appears or disappears.
void BaseCheckBox::onTouch(rt::TouchEvent& event) {
    if (isLocked()) return; // the player cannot change this check box at present
    const rt::Touch& touch = event.touch;
    if (event.pointerExited || touch.cancelled) {
        // The mouse has left the box, or the press was cancelled. Show the box in its normal state.
        reset();
        showSelection();
    } else if (event.hovers() && !isOver) {
        // The mouse has entered the box.
        isOver = true;
        if (movesWhenPressed) aniOver();
    } else if (event.began() && !isDown) {
        // A press begins. The box becomes smaller.
        if (movesWhenPressed) aniDown();
        isDown = true;
        pressPoint = touch.globalPosition;
    } else if (event.moved() && isDown && isDraggedFar(touch)) {
        // The player drags the finger away. This press no longer changes the tick.
        reset();
    } else if (event.ended() && isDown) {
        // The press ends. The box returns to its normal size, and the tick changes.
        isDown = false;
        if (movesWhenPressed) aniOut();
        isSelected_ = !isSelected_;
        showSelection();
        // Tell the game about the press, but only if the finger is still on the box.
        if (isOnButton(touch)) click();
    }
}

} // namespace hollyfen
