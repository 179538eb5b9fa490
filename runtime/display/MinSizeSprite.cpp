#include "runtime/display/MinSizeSprite.h"

namespace rt {

Rect MinSizeSprite::localBounds() const { return Rect{0, 0, width_, height_}.united(Sprite::localBounds()); }

DisplayObject* MinSizeSprite::hitTest(Point local) {
    if (DisplayObject* hit = Sprite::hitTest(local)) return hit;
    return canBeHit() && !isClippedAway(local) && Rect{0, 0, width_, height_}.contains(local) ? this : nullptr;
}

} // namespace rt
