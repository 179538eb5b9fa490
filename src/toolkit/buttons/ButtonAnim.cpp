#include "toolkit/buttons/ButtonAnim.h"

#include "runtime/anim/Clock.h"

namespace hollyfen {

void ButtonAnim::parse(ParseRecordPtr record) {
    Button::parse(std::move(record));
    // The idle animation starts with a button that is wider and less high than normal. These are the differences in layout units.
    constexpr double wider = 4.096, lower = 2.048;
    const double width = holder->width(), height = holder->height();
    fx_ = width > 0 ? wider / width : 0;
    fy_ = height > 0 ? lower / height : 0;
    start_ = {-width * fx_ / 2, -height * fy_ / 2};
}

void ButtonAnim::takeStartPose() {
    holder->setScaleX(1 + fx_);
    holder->setScaleY(1 - fy_);
    holder->setPosition(start_.x, start_.y);
    rt::clock().removeTweens(holder.get());
}

void ButtonAnim::tweenStart() {
    if (!tweenIsAllowed) return;
    tweenIsActive = true;
    takeStartPose();
    constexpr double seconds = 0.5;
    rt::clock()
        .tween(holder.get(), seconds, rt::Ease::InOutQuad)
        .scaleX(1 - fx_)
        .x(start_.x + fx_ * holder->width())
        .repeat(0)
        .reverse();
    rt::clock().tween(holder.get(), seconds).scaleY(1 + fy_).y(start_.y - fy_ * holder->height()).repeat(0).reverse();
}

void ButtonAnim::tweenStop() {
    tweenIsActive = false;
    takeStartPose();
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
