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

TouchEvent::TouchEvent(Touch touch, bool left)
    : Event(DisplayObject::TOUCH, {}, !left), touch(std::move(touch)), pointerExited(left) {}

PinchEvent::PinchEvent(Point centre, double factor, bool ended)
    : Event(PINCH, {}, true), centre(centre), scaleFactor(factor), ended(ended) {}

} // namespace rt
