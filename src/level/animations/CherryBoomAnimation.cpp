#include "level/animations/CherryBoomAnimation.h"

#include "base/PivotPoint.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/anim/FrameClip.h"

namespace hollyfen {

namespace {
constexpr double blastSeconds = 1, blastScale = 4;
constexpr double bombFadeSeconds = 0.5, bombGrowth = 2;
} // namespace

// Called when the countdown of a cherry bomb has ended. The bomb and a picture of an explosion grow and fade.
void CherryBoomAnimation::explode() {
    // Show the explosion. It is the same as for another bomb, the T bomb, but larger and brighter.
    TBombAnimation::explode(); // creates `explosionClip_`
    explosionClip_->setBlend(rt::Blend::Screen);
    animationClock().tween(explosionClip_.get(), blastSeconds, rt::Ease::OutQuad).scaleTo(blastScale).alphaTo(0);

    // Let the bomb itself grow around its middle and fade.
    const BallPtr& bomb = epicentre_.ball();
    if (!bomb) return;
    PivotPoint::setToPoint(*bomb, {BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0});
    animationClock().tween(bomb.get(), bombFadeSeconds, rt::Ease::InOutBack).alphaTo(0).scaleTo(bombGrowth * bomb->scaleX());
}

} // namespace hollyfen
