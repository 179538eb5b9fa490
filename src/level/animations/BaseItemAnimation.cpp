#include "level/animations/BaseItemAnimation.h"

#include "runtime/anim/Clock.h"

namespace hollyfen {

void BaseItemAnimation::start(int) { addItemTweens(); }

void BaseItemAnimation::animationsComplete() {
    complete();
    dispose();
}

void BaseItemAnimation::removeItemTweens() {
    if (item_) rt::clock().removeTweens(item_.get());
}

void BaseItemAnimation::dispose() {
    removeItemTweens();
    item_ = nullptr;
    endPart();
}

} // namespace hollyfen
