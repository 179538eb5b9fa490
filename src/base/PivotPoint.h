#pragma once

#include "runtime/display/DisplayObject.h"

namespace hollyfen {

// Sets an object's pivot, the point around which the object is rotated and scaled. The object does not move on the screen, unless
// it is already rotated.
class PivotPoint {
public:
    static void center(rt::DisplayObject& object) { setToPoint(object, object.localBounds().centre()); }
    static void reset(rt::DisplayObject& object) { setToPoint(object, {0, 0}); }
    static void setToPoint(rt::DisplayObject& object, rt::Point point) {
        object.setPosition(object.x() + (point.x - object.pivotX()) * object.scaleX(),
                           object.y() + (point.y - object.pivotY()) * object.scaleY());
        object.setPivot(point.x, point.y);
    }
};

} // namespace hollyfen
