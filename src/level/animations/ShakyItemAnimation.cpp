#include "level/animations/ShakyItemAnimation.h"

#include "runtime/anim/Clock.h"

#include <numbers>

namespace hollyfen {

namespace {
constexpr double shakeSeconds = 1, tiltTimeShare = 0.1;
constexpr double shakeAngle = -std::numbers::pi / 6;
} // namespace

// Lets an item wobble once, for example a piece that the player should notice. The item quickly tilts by 30 degrees, and then
// swings back like a spring.
void ShakyItemAnimation::start() {
    if (!item_) return;
    rt::clock().tween(item_.get(), shakeSeconds * tiltTimeShare).rotateTo(shakeAngle).onComplete(this, [this] {
        rt::clock()
            .tween(item_.get(), shakeSeconds * (1 - tiltTimeShare), rt::Ease::OutElastic)
            .rotateTo(0)
            .onComplete(this, [this] {
                // The item has come to rest.
                resetItem();
                dispatch(COMPLETE);
            });
    });
}

void ShakyItemAnimation::resetItem() {
    if (!item_) return;
    rt::clock().removeTweens(item_.get());
    item_->setRotation(0);
    item_->setScale(1); // removeTweens() can also have stopped an animation that was changing the scale
}

void ShakyItemAnimation::destroy() {
    resetItem();
    item_ = nullptr;
}

} // namespace hollyfen
