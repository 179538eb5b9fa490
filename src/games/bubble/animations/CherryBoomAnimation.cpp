/*
 * Adds a growing, fading flash to the blast of the base class, and lets the bomb's own piece swell
 * and vanish if its cell still holds one.
 */
#include "games/bubble/animations/CherryBoomAnimation.h"

#include "anim/FrameClip.h"
#include "games/bubble/BubbleField.h"
#include "games/bubble/balls/BaseBall.h"
#include "utils/PivotPoint.h"

namespace hollyfen {

void CherryBoomAnimation::explode() {
    TBombAnimation::explode();
    _boom->setBlend(rt::Blend::Screen);
    animationClock().tween(_boom.get(), 1, rt::Ease::OutQuad).scale(4).alpha(0);
    const BallPtr& bomb = _epicentre.ball();
    if (!bomb) return;
    PivotPoint::setToPoint(*bomb, {BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0});
    // Relative to the present scale: a bomb at 0.8 grows to 1.6.
    animationClock().tween(bomb.get(), 0.5, rt::Ease::InOutBack).alpha(0).scale(2 * bomb->scaleX());
}

} // namespace hollyfen
