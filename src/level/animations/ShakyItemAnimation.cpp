#include "level/animations/ShakyItemAnimation.h"

#include "runtime/anim/Clock.h"

#include <numbers>

namespace hollyfen {

namespace {
constexpr double seconds = 1, turnShare = 0.1;
constexpr double angle = -std::numbers::pi / 6;
} // namespace

void ShakyItemAnimation::start() {
    if (!item_) return;
    rt::clock().tween(item_.get(), seconds * turnShare).rotation(angle).onComplete(this, [this] {
        rt::clock().tween(item_.get(), seconds * (1 - turnShare), rt::Ease::OutElastic).rotation(0).onComplete(this, [this] {
            rest();
            dispatch(COMPLETE);
        });
    });
}

void ShakyItemAnimation::rest() {
    if (!item_) return;
    rt::clock().removeTweens(item_.get());
    item_->setRotation(0);
    item_->setScale(1); // removeTweens() can also have stopped an animation that was changing the scale
}

void ShakyItemAnimation::destroy() {
    rest();
    item_ = nullptr;
}

} // namespace hollyfen
