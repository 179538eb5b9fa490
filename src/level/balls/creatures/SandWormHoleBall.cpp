#include "level/balls/creatures/SandWormHoleBall.h"

#include "level/balls/BallImage.h"

namespace hollyfen {

namespace {
constexpr double shrinkSeconds = 0.3, shrunk = 0.8;
constexpr double digSeconds = 0.3, lift = 0.33 * BaseBall::SIZE, narrowed = 0.9;
} // namespace

void SandWormHoleBall::created() {
    BaseBall::created();
    shadow_->removeFromParent();
}

// In the images, the hole lies at the lower edge of the cell. So this function moves the images up a little.
std::shared_ptr<BallImage> SandWormHoleBall::draw(const std::string& animation, int subtype) {
    auto image = BaseBall::draw(animation, subtype);
    if (rt::DisplayObject* const clip = image->mcCurrent_.get())
        rt::clock().tween(clip, digSeconds).y(clip->y() - lift).scale(narrowed * clip->scaleX());
    return image;
}

// Ignores touches outside the hole's own cell, because the images of the hole are larger than the cell and also cover the cell
// above.
rt::DisplayObject* SandWormHoleBall::hitTest(rt::Point local) {
    return rt::Rect{0, 0, SIZE, SIZE}.contains(local) ? BaseBall::hitTest(local) : nullptr;
}

void SandWormHoleBall::upgrade(int delay) {
    if (delay > 0) return BaseBall::upgrade(delay);
    ++lifeStep_;
    rt::DisplayObject* const clip = currentImage ? currentImage->mcCurrent_.get() : this;
    rt::Tween& shrinking = rt::clock().tween(clip, shrinkSeconds, rt::Ease::InBack).scale(shrunk * clip->scaleX());
    if (!closed()) return;
    setTouchable(false); // the hole is still fading out, but its cell may already contain another piece
    shrinking.alpha(0).onComplete(this, [this] { destroy(); });
}

} // namespace hollyfen
