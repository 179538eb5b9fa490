#include "level/animations/BaseItemAnimation.h"

#include "runtime/anim/Clock.h"

namespace hollyfen {

void BaseItemAnimation::start(int) { addItemTweens(); }

void BaseItemAnimation::animationsComplete() {
    reportCompletion();
    stopTweensAndShutDown();
}

void BaseItemAnimation::removeItemTweens() {
    if (item_) rt::clock().removeTweens(item_.get());
}

void BaseItemAnimation::stopTweensAndShutDown() {
    removeItemTweens();
    item_ = nullptr;
    shutDown();
}

} // namespace hollyfen
