#include "toolkit/buttons/ButtonAnim.h"

#include "runtime/anim/Clock.h"

namespace hollyfen {

void ButtonAnim::buildFromLayout(LayoutRecordPtr record) {
    Button::buildFromLayout(std::move(record));
    // The animation starts with this pose: the button is a little wider and flatter than normal, and lies slightly higher.
    constexpr double extraWidth = 4.096, missingHeight = 2.048; // layout units; any small lengths would do
    const double width = animatedHolder->width(), height = animatedHolder->height();
    stretchX_ = width > 0 ? extraWidth / width : 0;
    stretchY_ = height > 0 ? missingHeight / height : 0;
    startPosition_ = {-width * stretchX_ / 2, -height * stretchY_ / 2};
}

void ButtonAnim::showStartPose() {
    animatedHolder->setScaleX(1 + stretchX_);
    animatedHolder->setScaleY(1 - stretchY_);
    animatedHolder->setPosition(startPosition_.x, startPosition_.y);
    rt::clock().removeTweens(animatedHolder.get());
}

void ButtonAnim::tweenStart() {
    if (!tweenIsAllowed) return;
    tweenIsActive = true;
    showStartPose();
    // The button becomes narrower and taller, and then wider and flatter again. Its width changes from (1 + stretchX_) to
    // (1 - stretchX_) times the normal width. So that its centre stays in place, its position changes by half of this difference.
    const double halfWidthChange = stretchX_ * animatedHolder->width(), halfHeightChange = stretchY_ * animatedHolder->height();
    constexpr double seconds = 0.5;
    rt::clock()
        .tween(animatedHolder.get(), seconds, rt::Ease::InOutQuad)
        .scaleXTo(1 - stretchX_)
        .moveXTo(startPosition_.x + halfWidthChange)
        .repeatForever()
        .alternateDirection();
    rt::clock()
        .tween(animatedHolder.get(), seconds)
        .scaleYTo(1 + stretchY_)
        .moveYTo(startPosition_.y - halfHeightChange)
        .repeatForever()
        .alternateDirection();
}

void ButtonAnim::tweenStop() {
    tweenIsActive = false;
    showStartPose();
}

void ButtonAnim::aniOut() {
    Button::aniOut();
    if (tweenIsActive) tweenStart();
}

void ButtonAnim::aniUp(bool isClicked) {
    Button::aniUp(isClicked);
    if (tweenIsActive) tweenStart();
}

void ButtonAnim::setDisabled(bool isDisabled) {
    Button::setDisabled(isDisabled);
    // Attention: a disabled button is animated, and an enabled button is not.
    if (isDisabled && !tweenIsActive) tweenStart();
    if (!isDisabled && tweenIsActive) tweenStop();
}

} // namespace hollyfen
