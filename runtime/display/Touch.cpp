#include "runtime/display/Touch.h"

#include "runtime/display/Sprite.h"

namespace rt {

Point Touch::in(const DisplayObject& space) const { return space.toLocal(global); }
Point Touch::movementIn(const DisplayObject& space) const { return space.toLocal(global) - space.toLocal(previousGlobal); }

bool Touch::isOn(const DisplayObject& object) const {
    return !object.disposed() && !object.matrixToRoot().flat() &&
           const_cast<DisplayObject&>(object).hitTest(in(object)) != nullptr;
}

TouchEvent::TouchEvent(Touch touch, bool left) : Event(DisplayObject::TOUCH, {}, !left), touch(std::move(touch)), left(left) {}

PinchEvent::PinchEvent(Point centre, double factor, bool ended)
    : Event(PINCH, {}, true), centre(centre), factor(factor), ended(ended) {}

} // namespace rt
