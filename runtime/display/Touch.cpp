#include "runtime/display/Touch.h"

#include "runtime/display/Sprite.h"

namespace rt {

Point Touch::positionIn(const DisplayObject& space) const { return space.toLocal(globalPosition); }
Point Touch::movementIn(const DisplayObject& space) const {
    return space.toLocal(globalPosition) - space.toLocal(previousGlobalPosition);
}

bool Touch::isOn(const DisplayObject& object) const {
    return !object.isDisposed() && !object.matrixToRoot().isSingular() &&
           const_cast<DisplayObject&>(object).hitTest(positionIn(object)) != nullptr;
}

TouchEvent::TouchEvent(Touch touch) : Event(DisplayObject::TOUCH), touch(std::move(touch)) { bubbles = true; }

TouchEvent TouchEvent::pointerExit(Touch touch) {
    TouchEvent event(std::move(touch));
    event.pointerExited = true;
    event.bubbles = false;
    return event;
}

PinchEvent::PinchEvent(Point centre, double scaleFactor) : Event(PINCH), centre(centre), scaleFactor(scaleFactor) {
    bubbles = true;
}

} // namespace rt
