#include "toolkit/Root3d.h"

namespace hollyfen {

void Root3d::created() {
    gameContainer_ = rt::Sprite::add(rt::make<rt::Sprite>());
    instance = this;
}

Root3d::~Root3d() {
    if (instance == this) instance = nullptr;
}

rt::DisplayObject* Root3d::hitTest(rt::Point local) {
    rt::DisplayObject* const hit = rt::Sprite::hitTest(local);
    return hit || !hittable() ? hit : this;
}

} // namespace hollyfen
