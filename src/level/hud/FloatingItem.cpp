#include "level/hud/FloatingItem.h"

#include <algorithm>

namespace hollyfen {

namespace {
constexpr double startScale = 0.2, scaleIncrease = 0.5;
constexpr double progressAtFullSize = 0.5; // the item reaches its full size after this fraction of the animation
constexpr double pulseScale = 1.08, pulseSeconds = 0.3;
} // namespace

void FloatingItem::onCreated() {
    add(content_);
    content_->setPosition(-content_->width() / 2, -content_->height() / 2);
}

// Called when an item, such as a word, appears in front of the field. Lets the item grow and rise. At the end, it disappears if
// `autoDelete` is true. Otherwise, it stays and pulses. `duration`: seconds. `rise`: pixels; 0: the height of the item.
void FloatingItem::animate(double duration, int rise, bool autoDelete) {
    // Store what setProgress() and finish() need.
    riseHeight_ = rise != 0 ? rise : int(height());
    autoDelete_ = autoDelete;
    startY_ = y();

    // Let the progress go from 0 to 1. setProgress() gives the item the right size and position for each value.
    setProgress(0);
    const double seconds = duration > 0 ? duration : 1;
    constexpr double finalProgress = 1;
    rt::clock()
        .tween(this, seconds, rt::Ease::OutQuad)
        .to([this] { return progress_; }, [this](double share) { setProgress(share); }, finalProgress)
        .onComplete([this] { finish(); });
}

// Lets the item grow and rise. `share`: how much of the animation is over, from 0 to 1.
void FloatingItem::setProgress(double share) {
    progress_ = share;
    const double growth = std::min(1.0, share / progressAtFullSize);
    setScale(startScale + growth * scaleIncrease);
    setY(startY_ - riseHeight_ * share);
}

void FloatingItem::finish() {
    if (autoDelete_) return removeAndDispose();
    const double pulsingScale = scaleX() * pulseScale;
    rt::clock().tween(this, pulseSeconds, rt::Ease::InOutQuad).scaleTo(pulsingScale).repeatForever().alternateDirection();
}

ScoreFloatingItem::ScoreFloatingItem(rt::DisplayObjectPtr displayObject, double x, double y)
    : displayObj(std::move(displayObject)) {
    const rt::Point centre = displayObj->localBounds().centre();
    displayObj->setPivot(centre.x, centre.y);
    displayObj->setPosition(x, y);
}

void ScoreFloatingItem::animate() {
    rt::DisplayObject* const number = displayObj.get();
    number->setScale(0.5 * COMBO_SCORE_SCALE);
    number->setAlpha(1);
    rt::clock().tween(number, 0.5, rt::Ease::OutQuad).scaleTo(COMBO_SCORE_SCALE).onComplete([number] {
        rt::clock().tween(number, 0.2, rt::Ease::InQuad).alphaTo(0).onComplete([number] { number->removeAndDispose(); });
    });
}

} // namespace hollyfen
