#include "level/animations/BaseItemAnimation.h"

#include "level/animations/Effects.h"
#include "runtime/anim/Clock.h"

namespace hollyfen {

void BaseItemAnimation::start(int) { addItemTweens(); }

void BaseItemAnimation::animationsComplete() {
    dispatch(COMPLETE);
    dispose();
}

void BaseItemAnimation::removeItemTweens() {
    if (item_) rt::clock().removeTweens(item_.get());
}

void BaseItemAnimation::dispose() {
    removeItemTweens();
    off(COMPLETE);
    item_ = nullptr;
    releaseEffect(*this);
}

} // namespace hollyfen
