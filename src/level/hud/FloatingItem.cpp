#include "level/hud/FloatingItem.h"

#include <algorithm>

namespace hollyfen {

namespace {
constexpr double startScale = 0.2, scaleIncrease = 0.5;
constexpr double fullSizeShare = 0.5; // the item reaches its full size after this fraction of the animation
constexpr double pulseScale = 1.08, pulseSeconds = 0.3;
} // namespace

void FloatingItem::onCreated() {
    add(content_);
    content_->setPosition(-content_->width() / 2, -content_->height() / 2);
}

void FloatingItem::animate(double duration, int rise, bool autoDelete) {
    riseHeight_ = rise != 0 ? rise : int(height());
    autoDelete_ = autoDelete;
    startY_ = y();
    setProgress(0);
    rt::clock()
        .tween(this, duration > 0 ? duration : 1, rt::Ease::OutQuad)
        .to([this] { return progress_; }, [this](double share) { setProgress(share); }, 1)
        .onComplete([this] { finish(); });
}

void FloatingItem::setProgress(double share) {
    progress_ = share;
    setScale(startScale + std::min(1.0, share / fullSizeShare) * scaleIncrease);
    setY(startY_ - riseHeight_ * share);
}

void FloatingItem::finish() {
    if (autoDelete_) return removeFromParent(true);
    rt::clock().tween(this, pulseSeconds, rt::Ease::InOutQuad).scaleTo(scaleX() * pulseScale).repeat(0).alternateDirection();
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
    rt::clock().tween(number, 0.5, rt::Ease::OutQuad).scaleTo(COMBO_SCORE_SCALE).onComplete([number] {
        rt::clock().tween(number, 0.2, rt::Ease::InQuad).alphaTo(0).onComplete([number] { number->removeFromParent(true); });
    });
}

} // namespace hollyfen
