#pragma once

#include "display/DisplayObject.h"

namespace hollyfen {

// Moves an object's pivot without moving the object on the screen. Not built yet.
class PivotPoint {
public:
    static void setToPoint(rt::DisplayObject& item, rt::Point point) {
        item.setPosition(item.x() + (point.x - item.pivotX()) * item.scaleX(), item.y() + (point.y - item.pivotY()) * item.scaleY());
        item.setPivot(point.x, point.y);
    }
    static void center(rt::DisplayObject& item) { setToPoint(item, item.localBounds().centre()); }
    static void reset(rt::DisplayObject& item) { setToPoint(item, {}); }
};

} // namespace hollyfen
