#include "toolkit/buttons/ButtonAnim.h"

#include "runtime/anim/Clock.h"

namespace hollyfen {

void ButtonAnim::parse(LayoutRecordPtr record) {
    Button::parse(std::move(record));
    // The idle animation starts with a button that is wider and less high than normal. These are the differences in layout units.
    constexpr double wider = 4.096, lower = 2.048;
    const double width = animatedHolder->width(), height = animatedHolder->height();
    stretchX_ = width > 0 ? wider / width : 0;
    stretchY_ = height > 0 ? lower / height : 0;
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
    constexpr double seconds = 0.5;
    rt::clock()
        .tween(animatedHolder.get(), seconds, rt::Ease::InOutQuad)
        .scaleXTo(1 - stretchX_)
        .moveXTo(startPosition_.x + stretchX_ * animatedHolder->width())
        .repeat(0)
        .alternateDirection();
    rt::clock()
        .tween(animatedHolder.get(), seconds)
        .scaleYTo(1 + stretchY_)
        .moveYTo(startPosition_.y - stretchY_ * animatedHolder->height())
        .repeat(0)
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

void ButtonAnim::aniUp(bool clicks) {
    Button::aniUp(clicks);
    if (tweenIsActive) tweenStart();
}

void ButtonAnim::setDisabled(bool on) {
    Button::setDisabled(on);
    if (on && !tweenIsActive) tweenStart();
    if (!on && tweenIsActive) tweenStop();
}

} // namespace hollyfen
