#include "level/balls/creatures/GooBall.h"

#include "base/PivotPoint.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace hollyfen {

namespace {

constexpr double halfCell = BaseBall::SIZE / 2.0;
constexpr double startScale = 0.1, growthDelay = 0.2, growthSeconds = 2;

} // namespace

void GooBall::playCreation() {
    PivotPoint::setToPoint(*this, {halfCell, SIZE});
    setScale(startScale);
    rt::clock().tween(this, growthSeconds, rt::Ease::OutElastic).scaleTo(1).delay(growthDelay).onComplete([this] {
        finishCreation();
    });
}

void GooBall::finishCreation() {
    rt::clock().removeTweens(this);
    setScale(1);
    PivotPoint::reset(*this);
}

void GooBall::collect() {
    finishCreation(); // the goo is possibly still growing
    if (parent()) ParticleManager::createParticles(*parent(), ParticlesPreset::GOO_SPLASH, x() + halfCell, y() + halfCell);
    BaseBall::collect();
}

} // namespace hollyfen
