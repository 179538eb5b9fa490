#include "level/balls/creatures/SandWormHoleBall.h"

#include "level/balls/BallImage.h"

namespace hollyfen {

namespace {
constexpr double shrinkSeconds = 0.3, shrunkScale = 0.8;
constexpr double digSeconds = 0.3, liftHeight = 0.33 * BaseBall::SIZE, narrowedScale = 0.9;
} // namespace

void SandWormHoleBall::onCreated() {
    BaseBall::onCreated();
    shadow_->removeFromParent();
}

// In the images, the hole lies at the lower edge of the cell. So this function moves the images up a little.
std::shared_ptr<BallImage> SandWormHoleBall::draw(const std::string& animation, int subtype) {
    auto image = BaseBall::draw(animation, subtype);
    if (rt::DisplayObject* const clip = image->mcCurrent_.get())
        rt::clock().tween(clip, digSeconds).moveYTo(clip->y() - liftHeight).scaleTo(narrowedScale * clip->scaleX());
    return image;
}

// Ignores touches outside the hole's own cell, because the images of the hole are larger than the cell and also cover the cell
// above.
rt::DisplayObject* SandWormHoleBall::hitTest(rt::Point local) {
    return rt::Rect{0, 0, SIZE, SIZE}.contains(local) ? BaseBall::hitTest(local) : nullptr;
}

void SandWormHoleBall::weaken() {
    ++lifeStep_;
    rt::DisplayObject* const clip = currentImage ? currentImage->mcCurrent_.get() : this;
    rt::Tween& shrinking = rt::clock().tween(clip, shrinkSeconds, rt::Ease::InBack).scaleTo(shrunkScale * clip->scaleX());
    if (!hasClosed()) return; // the hole only becomes smaller
    setTouchable(false);      // the hole is still fading out, but its cell may already contain another piece
    shrinking.alphaTo(0).onComplete(this, [this] { destroy(); });
}

} // namespace hollyfen
