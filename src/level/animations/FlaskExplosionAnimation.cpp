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

// Called when a flask takes effect. The flask seems to jump: it grows and tilts, and then shrinks back. Then it breaks.
void FlaskExplosionAnimation::start() {
    if (const BallPtr& flask = epicentre_.ball()) {
        // Let the flask turn and grow around its middle.
        PivotPoint::setToPoint(*flask, {BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0});
        rt::Clock& clock = animationClock();
        const double scale = flask->scaleX();

        // Tilt the flask a little, to the left or to the right.
        clock.tween(flask.get(), 2 * liftSeconds).rotateTo(rt::visualRandom().between(-maxRotation, maxRotation));

        // At the same time, let the flask grow, and then shrink to its old size.
        clock.tween(flask.get(), liftSeconds, rt::Ease::OutQuad)
            .scaleTo(scale * liftScale)
            .onComplete(
                [&clock, flask = flask.get(), scale] { clock.tween(flask, liftSeconds, rt::Ease::InQuad).scaleTo(scale); });
    }

    // Break the flask when both have ended.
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
