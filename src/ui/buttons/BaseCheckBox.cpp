/*
 * Turns a Button into a two-state box that flips _isSelected when a press ends. parse sets it up,
 * onTouch follows the touch, and showOnly reduces it to a picture of one frame.
 */
#include "ui/buttons/BaseCheckBox.h"

namespace hollyfen {

void BaseCheckBox::parse(ParseRecordPtr record) {
    Button::parse(std::move(record));
    overrideFrameLabel = false;
    _isToggle = true;
}

// Clearing _disabled makes onTouch return at its first line, so touches no longer change the box.
void BaseCheckBox::showOnly(const char* frame) {
    setFrame(frame);
    _disabled = false;
}

void BaseCheckBox::onTouch(rt::TouchEvent& event) {
    if (!_disabled) return;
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
        isOver = true;
        // Flipped before click, so whatever click starts already sees the new state.
        _isSelected = !_isSelected;
        showSelection();
        if (hitArea().contains(toLocal(touch.global))) click();
    }
}

} // namespace hollyfen
