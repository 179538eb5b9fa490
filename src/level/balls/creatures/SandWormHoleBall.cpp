#include "level/balls/creatures/SandWormHoleBall.h"

#include "level/balls/BallImage.h"

namespace hollyfen {

namespace {
constexpr double shrinkSeconds = 0.3, shrunk = 0.8;
}

void SandWormHoleBall::created() {
    BaseBall::created();
    shadow_->removeFromParent();
}

void SandWormHoleBall::upgrade(int delay) {
    if (delay > 0) return BaseBall::upgrade(delay);
    ++lifeStep_;
    rt::DisplayObject* const clip = currentImage ? currentImage->mcCurrent_.get() : this;
    rt::Tween& shrinking = rt::clock().tween(clip, shrinkSeconds, rt::Ease::InBack).scale(shrunk * clip->scaleX());
    if (!closed()) return;
    setTouchable(false); // its cell is somebody else's by now
    shrinking.alpha(0).onComplete(this, [this] { destroy(); });
}

} // namespace hollyfen
