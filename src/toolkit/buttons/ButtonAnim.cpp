#include "toolkit/buttons/ButtonAnim.h"

#include "runtime/anim/Clock.h"

namespace hollyfen {

void ButtonAnim::buildFromLayout(LayoutRecordPtr record) {
    Button::buildFromLayout(std::move(record));
    // At the start of the animation, the button is a few layout units wider and lower than normal.
    constexpr double extraWidth = 4.096, missingHeight = 2.048;
    const double width = animatedHolder->width(), height = animatedHolder->height();
    stretchX_ = width > 0 ? extraWidth / width : 0;
    stretchY_ = height > 0 ? missingHeight / height : 0;
    // This position centres the wider button horizontally. A lower button would need a positive y to be centred. So the animated
    // button is about two layout units too high, which is hardly visible.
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
    // The button becomes narrower and higher, and then wider and lower again.
    constexpr double seconds = 0.5;
    rt::clock()
        .tween(animatedHolder.get(), seconds, rt::Ease::InOutQuad)
        .scaleXTo(1 - stretchX_)
        .moveXTo(startPosition_.x + stretchX_ * animatedHolder->width())
        .repeatForever()
        .alternateDirection();
    rt::clock()
        .tween(animatedHolder.get(), seconds)
        .scaleYTo(1 + stretchY_)
        .moveYTo(startPosition_.y - stretchY_ * animatedHolder->height())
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
