#include "level/animations/FlaskExplosionAnimation.h"

#include "base/PivotPoint.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/balls/ingredients/FlaskBall.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <numbers>

namespace hollyfen {

namespace {
constexpr double liftSeconds = 0.3, liftScale = 1.5;
constexpr double maxRotation = 0.3 * std::numbers::pi;
} // namespace

// The flask rises, tilts and falls back. Then it breaks.
void FlaskExplosionAnimation::start() {
    if (const BallPtr& flask = epicentre_.ball()) {
        PivotPoint::setToPoint(*flask, {BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0});
        rt::Clock& clock = animationClock();
        const double scale = flask->scaleX();
        clock.tween(flask.get(), 2 * liftSeconds).rotateTo(rt::visualRandom().between(-maxRotation, maxRotation));
        clock.tween(flask.get(), liftSeconds, rt::Ease::OutQuad)
            .scaleTo(scale * liftScale)
            .onComplete(
                [&clock, flask = flask.get(), scale] { clock.tween(flask, liftSeconds, rt::Ease::InQuad).scaleTo(scale); });
    }
    animationClock().afterSeconds(2 * liftSeconds, this, [this] { breakFlask(); });
}

void FlaskExplosionAnimation::breakFlask() {
    if (const auto flask = std::dynamic_pointer_cast<FlaskBall>(epicentre_.ball())) flask->crush();
    SoundManager::addPostSound(MSound::USE_SUPER_PEPPER);
    throwProjectilesLater();
}

void FlaskExplosionAnimation::onProjectileFallCompleteHandler(rt::DisplayObject& projectile) {
    emitParticles(fieldContainer_.layerTop(), getSplashPresetID(), projectile.position());
    SpreadProjectilesAnimation::onProjectileFallCompleteHandler(projectile);
}

} // namespace hollyfen
