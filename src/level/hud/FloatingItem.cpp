#include "level/hud/FloatingItem.h"

#include <algorithm>

namespace hollyfen {

namespace {
constexpr double smallest = 0.2, growth = 0.5; // scale at the start, and how much the scale increases
constexpr double grownAt = 0.5;                // the item reaches its full size after this fraction of the animation
constexpr double pulseScale = 1.08, pulseSeconds = 0.3;
} // namespace

void FloatingItem::created() {
    add(content_);
    content_->setPosition(-content_->width() / 2, -content_->height() / 2);
}

void FloatingItem::animate(double duration, int rise, bool autoDelete) {
    rise_ = rise != 0 ? rise : int(height());
    autoDelete_ = autoDelete;
    startY_ = y();
    setAnimating(0);
    rt::clock()
        .tween(this, duration > 0 ? duration : 1, rt::Ease::OutQuad)
        .to([this] { return animating_; }, [this](double share) { setAnimating(share); }, 1)
        .onComplete([this] { finish(); });
}

void FloatingItem::setAnimating(double share) {
    animating_ = share;
    setScale(smallest + std::min(1.0, share / grownAt) * growth);
    setY(startY_ - rise_ * share);
}

void FloatingItem::finish() {
    if (autoDelete_) return removeFromParent(true);
    rt::clock().tween(this, pulseSeconds, rt::Ease::InOutQuad).scale(scaleX() * pulseScale).repeat(0).reverse();
}

ScoreFloatingItem::ScoreFloatingItem(rt::DisplayPtr displayObject, double x, double y) : displayObj(std::move(displayObject)) {
    const rt::Point centre = displayObj->localBounds().centre();
    displayObj->setPivot(centre.x, centre.y);
    displayObj->setPosition(x, y);
}

void ScoreFloatingItem::animate() {
    rt::DisplayObject* const number = displayObj.get();
    number->setScale(0.5 * COMBO_SCORE_SCALE);
    number->setAlpha(1);
    rt::clock().tween(number, 0.5, rt::Ease::OutQuad).scale(COMBO_SCORE_SCALE).onComplete([number] {
        rt::clock().tween(number, 0.2, rt::Ease::InQuad).alpha(0).onComplete([number] { number->removeFromParent(true); });
    });
}

} // namespace hollyfen
