#include "level/animations/BaseItemAnimation.h"

#include "runtime/anim/Clock.h"

namespace hollyfen {

void BaseItemAnimation::start(int) { addItemTweens(); }

void BaseItemAnimation::animationsComplete() {
    sendComplete();
    stopTweensAndRelease();
}

void BaseItemAnimation::removeItemTweens() {
    if (item_) rt::clock().removeTweens(item_.get());
}

void BaseItemAnimation::stopTweensAndRelease() {
    removeItemTweens();
    item_ = nullptr;
    stopAndRelease();
}

} // namespace hollyfen
