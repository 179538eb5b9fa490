/*
 * Gives item animations a common course: start() adds the tweens, and animationsComplete() reports
 * the end and disposes, which drops the item.
 */
#include "games/bubble/animations/BaseItemAnimation.h"

#include "anim/Clock.h"
#include "games/bubble/animations/Effects.h"

namespace hollyfen {

void BaseItemAnimation::start(int) { addItemTweens(); }

void BaseItemAnimation::animationsComplete() {
    // Sent first, since dispose() takes the listeners off.
    dispatch(COMPLETE);
    dispose();
}

void BaseItemAnimation::removeItemTweens() {
    if (_item) rt::clock().removeTweens(_item.get());
}

void BaseItemAnimation::dispose() {
    removeItemTweens();
    off(COMPLETE);
    _item = nullptr;
    releaseEffect(*this);
}

} // namespace hollyfen
