#include "runtime/display/Holder.h"

namespace rt {

Rect Holder::localBounds() const { return Rect{0, 0, width_, height_}.united(Sprite::localBounds()); }

DisplayObject* Holder::hitTest(Point local) {
    if (DisplayObject* hit = Sprite::hitTest(local)) return hit;
    return hittable() && !clipped(local) && Rect{0, 0, width_, height_}.contains(local) ? this : nullptr;
}

} // namespace rt
