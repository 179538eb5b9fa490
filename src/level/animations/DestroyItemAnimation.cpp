#include "level/animations/DestroyItemAnimation.h"

#include "base/PivotPoint.h"
#include "data/FieldMeasures.h"
#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"

namespace hollyfen {

namespace {
constexpr double shrinkSeconds = 0.4, shrunkScale = 0.2;
constexpr double halfCell = FieldMeasures::CELL_SIZE / 2.0;
} // namespace

void DestroyItemAnimation::start(int delay) {
    if (delay > 0)
        rt::timers().afterMilliseconds(delay, this, [this] { BaseItemAnimation::start(); });
    else
        BaseItemAnimation::start();
}

void DestroyItemAnimation::addItemTweens() {
    PivotPoint::setToPoint(*item_, {halfCell, halfCell});
    rt::clock().tween(item_.get(), shrinkSeconds, rt::Ease::InBack).scaleTo(shrunkScale).alphaTo(0).onComplete(this, [this] {
        animationsComplete();
    });
}

} // namespace hollyfen
