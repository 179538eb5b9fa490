/*
 * Shrinks an item to scale 0.2 while it fades out, at once or after a delay, and leaves the report
 * and the clearing up to the base class.
 */
#include "games/bubble/animations/DestroyItemAnimation.h"

#include "anim/Clock.h"
#include "anim/Timers.h"
#include "constants/FieldMeasures.h"
#include "utils/PivotPoint.h"

namespace hollyfen {

namespace {
constexpr double seconds = 0.4, shrunk = 0.2;
constexpr double half = FieldMeasures::CELL_SIZE / 2.0;
} // namespace

void DestroyItemAnimation::start(int delay) {
    if (delay > 0)
        rt::timers().after(delay, this, [this] { BaseItemAnimation::start(); });
    else
        BaseItemAnimation::start();
}

void DestroyItemAnimation::addItemTweens() {
    // Moves the pivot to the middle of the cell, so the item shrinks towards that point.
    PivotPoint::setToPoint(*_item, {half, half});
    rt::clock().tween(_item.get(), seconds, rt::Ease::InBack).scale(shrunk).alpha(0).onComplete(this, [this] {
        animationsComplete();
    });
}

} // namespace hollyfen
