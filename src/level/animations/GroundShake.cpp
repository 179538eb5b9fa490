#include "level/animations/GroundShake.h"

#include "base/PivotPoint.h"
#include "runtime/anim/Clock.h"
#include "toolkit/Root3d.h"

namespace hollyfen {

namespace {

constexpr double up = 0.1, down = 0.3; // seconds

void rest(rt::Sprite& ground) {
    rt::clock().removeTweens(&ground);
    ground.setPivot(0, 0);
    ground.setScale(1);
    ground.setPosition(0, 0);
}

} // namespace

void shakeGround(rt::Point epicentre, double scale) {
    if (!Root3d::instance) return;
    rt::Sprite& ground = Root3d::instance->gameContainer();
    rest(ground);
    PivotPoint::setToPoint(ground, ground.toLocal(epicentre));
    rt::clock().tween(&ground, up).scale(scale).onComplete([&ground] {
        rt::clock().tween(&ground, down, rt::Ease::OutBounce).scale(1).onComplete([&ground] { rest(ground); });
    });
}

} // namespace hollyfen
