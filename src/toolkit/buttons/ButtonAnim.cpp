#include "toolkit/buttons/ButtonAnim.h"

#include "runtime/anim/Clock.h"

namespace hollyfen {

void ButtonAnim::buildFromLayout(LayoutRecordPtr record) {
    Button::buildFromLayout(std::move(record));
    // In the wide pose, each button is about 4 units wider and 2 units flatter than normal, whatever its size.
    constexpr double extraWidth = 4.096, missingHeight = 2.048;
    const double width = animatedHolder->width(), height = animatedHolder->height();
    stretchX_ = width > 0 ? extraWidth / width : 0; // for example 0.04 for a width of 100 units
    stretchY_ = height > 0 ? missingHeight / height : 0;
    const double moveLeft = width * stretchX_ / 2; // about 2 units, so that the button grows equally to both sides
    const double moveUp = height * stretchY_ / 2;  // about 1 unit: an animated button floats slightly above its normal place
    widePose_ = {1 + stretchX_, 1 - stretchY_, {-moveLeft, -moveUp}};
}

void ButtonAnim::showWidePose() {
    animatedHolder->setScaleX(widePose_.scaleX);
    animatedHolder->setScaleY(widePose_.scaleY);
    animatedHolder->setPosition(widePose_.position.x, widePose_.position.y);
    rt::clock().removeTweens(animatedHolder.get());
}

// Returns the pose in which the button is a little narrower and taller than normal. Must be called in the wide pose.
ButtonAnim::Pose ButtonAnim::tallPose() const {
    const double lostWidth = 2 * stretchX_ * animatedHolder->width(); // compared with the wide pose
    const double extraHeight = 2 * stretchY_ * animatedHolder->height();
    // Half of the lost width is on each side of the button, and half of the extra height above it.
    const rt::Point position{widePose_.position.x + lostWidth / 2, widePose_.position.y - extraHeight / 2};
    return {1 - stretchX_, 1 + stretchY_, position};
}

void ButtonAnim::tweenStart() {
    if (!tweenIsAllowed) return;
    tweenIsActive = true;
    showWidePose();
    const Pose tall = tallPose();
    constexpr double seconds = 0.5; // from the wide pose to the tall pose, and also back
    rt::clock()
        .tween(animatedHolder.get(), seconds, rt::Ease::InOutQuad)
        .scaleXTo(tall.scaleX)
        .moveXTo(tall.position.x)
        .repeatForever()
        .alternateDirection();
    rt::clock()
        .tween(animatedHolder.get(), seconds)
        .scaleYTo(tall.scaleY)
        .moveYTo(tall.position.y)
        .repeatForever()
        .alternateDirection();
}

void ButtonAnim::tweenStop() {
    tweenIsActive = false;
    showWidePose();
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
