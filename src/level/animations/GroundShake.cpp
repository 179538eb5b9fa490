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

void shakeGround(rt::Point epicentre, double scale) {
    if (!Root3d::instance) return;
    rt::Sprite& ground = Root3d::instance->gameContainer();
    resetGround(ground);
    PivotPoint::setToPoint(ground, ground.toLocal(epicentre));
    rt::clock().tween(&ground, growSeconds).scaleTo(scale).onComplete([&ground] {
        rt::clock().tween(&ground, shrinkSeconds, rt::Ease::OutBounce).scaleTo(1).onComplete([&ground] { resetGround(ground); });
    });
}

} // namespace hollyfen
