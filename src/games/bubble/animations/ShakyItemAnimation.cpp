#include "games/bubble/animations/ShakyItemAnimation.h"

#include "anim/Clock.h"

#include <numbers>

namespace hollyfen {

namespace {
constexpr double seconds = 1, turnShare = 0.1;
constexpr double angle = -std::numbers::pi / 6;
} // namespace

void ShakyItemAnimation::start() {
    if (!_item) return;
    rt::clock().tween(_item.get(), seconds * turnShare).rotation(angle).onComplete(this, [this] {
        rt::clock().tween(_item.get(), seconds * (1 - turnShare), rt::Ease::OutElastic).rotation(0).onComplete(this, [this] {
            rest();
            dispatch(COMPLETE);
        });
    });
}

void ShakyItemAnimation::rest() {
    if (!_item) return;
    rt::clock().removeTweens(_item.get());
    _item->setRotation(0);
    _item->setScale(1); // not what it was at the start: the picture may have been growing then
}

void ShakyItemAnimation::destroy() {
    rest();
    _item = nullptr;
}

} // namespace hollyfen
