#include "level/animations/CherryBoomAnimation.h"

#include "base/PivotPoint.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/anim/FrameClip.h"

namespace hollyfen {

void CherryBoomAnimation::explode() {
    TBombAnimation::explode();
    explosionClip_->setBlend(rt::Blend::Screen);
    animationClock().tween(explosionClip_.get(), 1, rt::Ease::OutQuad).scaleTo(4).alphaTo(0);
    const BallPtr& bomb = epicentre_.ball();
    if (!bomb) return;
    PivotPoint::setToPoint(*bomb, {BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0});
    animationClock().tween(bomb.get(), 0.5, rt::Ease::InOutBack).alphaTo(0).scaleTo(2 * bomb->scaleX());
}

} // namespace hollyfen
