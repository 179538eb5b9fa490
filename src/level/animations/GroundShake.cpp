#include "level/animations/GroundShake.h"

#include "base/PivotPoint.h"
#include "runtime/anim/Clock.h"
#include "toolkit/Root3d.h"

namespace hollyfen {

namespace {

constexpr double growSeconds = 0.1, shrinkSeconds = 0.3;

void resetGround(rt::Sprite& ground) {
    rt::clock().removeTweens(&ground);
    ground.setPivot(0, 0);
    ground.setScale(1);
    ground.setPosition(0, 0);
}

} // namespace

// Called when something strong hits the field, such as an earthquake. Shakes the screen by enlarging it for a moment.
// `epicentre`: the point that does not move, in stage pixels. `scale`: with 1.1, the screen grows by 10 %.
void shakeGround(rt::Point epicentre, double scale) {
    if (!Root3d::instance) return;
    rt::Sprite& ground = Root3d::instance->gameContainer(); // contains everything on the screen
    resetGround(ground);                                    // ends an earlier shake

    // Enlarge the screen around the epicentre. Then let it bounce back to its normal size.
    PivotPoint::setToPoint(ground, ground.toLocal(epicentre));
    rt::clock().tween(&ground, growSeconds).scaleTo(scale).onComplete([&ground] {
        rt::clock().tween(&ground, shrinkSeconds, rt::Ease::OutBounce).scaleTo(1).onComplete([&ground] { resetGround(ground); });
    });
}

} // namespace hollyfen
