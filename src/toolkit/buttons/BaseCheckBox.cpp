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

// Called when the player touches the check box, or moves the mouse over it. At the end of a press, there are three cases:
// - The finger is on the box: the tick changes, and click() tells the game about it.
// - The finger is slightly beside the box: the tick changes, but this does not count as a click.
// - The finger was dragged far from the place where the press began: nothing changes.
void BaseCheckBox::onTouch(rt::TouchEvent& event) {
    if (isLocked()) return; // the player cannot change this check box at present
    const rt::Touch& touch = event.touch;
    if (event.pointerExited || touch.cancelled) {
        // The mouse pointer has left the box, or the press was interrupted. Show the box in its normal state.
        reset();
        showSelection();
    } else if (event.hovers() && !isOver) {
        // The mouse pointer has entered the box.
        isOver = true;
        if (movesWhenPressed) aniOver();
    } else if (event.began() && !isDown) {
        // A press begins. The box becomes smaller.
        if (movesWhenPressed) aniDown();
        isDown = true;
        pressPoint = touch.globalPosition;
    } else if (event.moved() && isDown && isDraggedFar(touch)) {
        // The finger was dragged far away. reset() ends the press, so the tick will not change.
        reset();
    } else if (event.ended() && isDown) {
        // The press ends. The box returns to its normal size, and the tick changes.
        isDown = false;
        if (movesWhenPressed) aniOut();
        isSelected_ = !isSelected_;
        showSelection();
        if (isOnButton(touch)) click(); // as for all buttons, a click must end on the box
    }
}

} // namespace hollyfen
