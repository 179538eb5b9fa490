#include "toolkit/buttons/ButtonAnim.h"

#include "runtime/anim/Clock.h"

namespace hollyfen {

// Called when the button is created or rebuilt. While nobody touches this button, it slowly changes between a wide, flat shape
// and a narrow, tall shape. This function builds the button and calculates the wide shape.
void ButtonAnim::buildFromLayout(LayoutRecordPtr record) {
    Button::buildFromLayout(std::move(record));

    // In the wide shape, each button is about 4 units wider and 2 units flatter than normal. So its scale depends on its size.
    // For example, a width of 100 units needs the scale 1.04.
    const double width = animatedContent->width(), height = animatedContent->height();
    stretchX_ = width > 0 ? 4.096 / width : 0;
    stretchY_ = height > 0 ? 2.048 / height : 0;
    wideButtonShape_.scaleX = 1 + stretchX_;
    wideButtonShape_.scaleY = 1 - stretchY_;

    // Move the button to the left by half of its extra width, so that its middle stays in place. Also lift it a little.
    wideButtonShape_.position = {-width * stretchX_ / 2, -height * stretchY_ / 2};
}

void ButtonAnim::makeButtonWide() {
    animatedContent->setScaleX(wideButtonShape_.scaleX);
    animatedContent->setScaleY(wideButtonShape_.scaleY);
    animatedContent->setPosition(wideButtonShape_.position.x, wideButtonShape_.position.y);
    rt::clock().removeTweens(animatedContent.get());
}

// Returns the shape in which the button is a little narrower and taller than normal. `wideWidth`, `wideHeight`: the size of the
// button in the wide shape.
ButtonAnim::ButtonShape ButtonAnim::tallButtonShape(double wideWidth, double wideHeight) const {
    const double lostWidth = 2 * stretchX_ * wideWidth; // compared with the wide shape
    const double extraHeight = 2 * stretchY_ * wideHeight;
    // Half of the lost width is on each side of the button, and half of the extra height above it.
    const rt::Point position{wideButtonShape_.position.x + lostWidth / 2, wideButtonShape_.position.y - extraHeight / 2};
    return {1 - stretchX_, 1 + stretchY_, position};
}

// Starts the idle animation, which makes the player notice the button. The button slowly changes between a wide, flat shape
// and a narrow, tall shape.
void ButtonAnim::tweenStart() {
    if (!tweenIsAllowed) return;
    tweenIsActive = true; // from now on, the animation also starts again after each press

    // Begin with the wide shape. From the button's size in this shape, calculate the tall shape.
    makeButtonWide(); // also stops the previous animation
    const double wideWidth = animatedContent->width(), wideHeight = animatedContent->height();
    const ButtonShape tall = tallButtonShape(wideWidth, wideHeight);

    // Change to the tall shape and back, again and again. The width and the height have separate tweens with different easings.
    constexpr double seconds = 0.5; // from the wide shape to the tall shape, and also back
    rt::clock()
        .tween(animatedContent.get(), seconds, rt::Ease::InOutQuad)
        .scaleXTo(tall.scaleX)
        .moveXTo(tall.position.x)
        .repeatForever()
        .alternateDirection();
    rt::clock()
        .tween(animatedContent.get(), seconds)
        .scaleYTo(tall.scaleY)
        .moveYTo(tall.position.y)
        .repeatForever()
        .alternateDirection();
}

void ButtonAnim::tweenStop() {
    tweenIsActive = false;
    makeButtonWide();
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
