#include "level/balls/ingredients/IngredientBall.h"

#include "base/PivotPoint.h"
#include "base/log/Log.h"
#include "level/LevelTargets.h"
#include "runtime/anim/Clock.h"
#include "toolkit/particles/ParticleManager.h"

namespace hollyfen {

namespace {
constexpr rt::Point cellCentre{BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0};
constexpr double burstSeconds = 0.3, burstScale = 1.5;
} // namespace

void IngredientBall::collect() {
    // If the piece is already leaving the field, do not collect it again. Only report that the piece has been collected, because
    // the turn waits for this report.
    if (isLeavingField_) return hideIngridentOnBottom();
    isLeavingField_ = true;
    BaseBall::collect();
}

void IngredientBall::finishFalling() {
    Log::i("Finish falling");
    if (isDisposed() || isLeavingField_) return;
    isLeavingField_ = true;
    levelTargets().flyToCounter(
        *this, LevelTargets::getQuestBallKey(type), [this] { onArrivalAtCounter(); }, int(collectDelay));
}

void IngredientBall::onArrivalAtCounter() {
    Log::i("onFallComplete");
    removeFromParent();
    levelTargets().addCollectedIngredient(*this);
}

void IngredientBall::emitParticles(std::initializer_list<const char*> presets) {
    if (!parent()) return Log::e("no container - no visual effect ");
    const rt::Point at = localToOther(cellCentre, *parent());
    for (const char* preset : presets) ParticleManager::createParticles(*parent(), preset, at.x, at.y);
}

void IngredientBall::burst() {
    PivotPoint::setToPoint(*this, cellCentre);
    rt::clock().tween(this, burstSeconds, rt::Ease::OutQuad).alphaTo(0).scaleTo(scaleX() * burstScale);
}

} // namespace hollyfen
