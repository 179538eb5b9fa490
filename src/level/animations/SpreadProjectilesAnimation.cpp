#include "level/animations/SpreadProjectilesAnimation.h"

#include "data/FieldMeasures.h"
#include "level/animations/PlayedClip.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"
#include "toolkit/particles/ParticleManager.h"

#include <numbers>

namespace hollyfen {

namespace {

constexpr int throwDelayMilliseconds = 200; // milliseconds
constexpr double startScale = 0.1, landingScale = 0.2;
constexpr double maxRotation = std::numbers::pi / 4;

// Returns the scale of a projectile at the top of its arc. The scale is larger for near targets, so that the arc looks higher.
double scaleAtTopOfArc(double distance) { return 0.5 + 0.5 * FieldMeasures::CELL_SIZE / distance; }

} // namespace

void SpreadProjectilesAnimation::throwProjectilesLater() {
    rt::timers().afterMilliseconds(throwDelayMilliseconds, this, [this] { throwAllProjectiles(); });
}

// Called when a flask has broken, a box has opened or a super pepper takes effect. Throws projectiles at all affected cells, for
// example drops of a potion.
void SpreadProjectilesAnimation::throwAllProjectiles() {
    const rt::TexturePtr picture = getProjectileTexture();
    for (const BubblePosition& target : *affectedCells_)
        throwProjectile(picture, fieldContainer_.getCellByPosition(target).getCenterPoint());
    emitParticles(fieldContainer_, getEpicentreBoomPresetID(), epicentre_.getCenterPoint()); // a small explosion at the start

    flyingProjectileCount_ = int(affectedCells_->size()); // decreases whenever a projectile lands

    // After the flight time, let the turn continue, and remove this animation. If the game was in the background, some
    // projectiles may still be flying. Then the last of them removes the animation when it lands.
    rt::timers().afterMilliseconds(FLY_TIME * 1000, this, [this] {
        reportCompletion(); // lets the turn continue
        const bool haveAllLanded = flyingProjectileCount_ == 0;
        if (haveAllLanded) shutDown(); // removes the animation
    });
}

// Lets a projectile fly in an arc to a cell, for example a drop from a broken flask.
void SpreadProjectilesAnimation::throwProjectile(const rt::TexturePtr& picture, rt::Point to) {
    const rt::Point from = epicentre_.getCenterPoint();
    rt::DisplayObject* const projectile = fieldContainer_.add(makeCentredPicture(picture, from, startScale)).get();

    // Let the projectile fly to the cell, turn a little and leave a trail.
    rt::Clock& clock = animationClock();
    clock.tween(projectile, FLY_TIME, rt::Ease::OutQuad)
        .moveTo(to.x, to.y)
        .rotateTo(rt::visualRandom().between(-maxRotation, maxRotation))
        .onUpdate(callbackWhileAlive([this, projectile] { onProjectileMoveUpdateHandler(*projectile); }));

    // At the same time, let it grow during the first half of the flight, and shrink during the second half. This looks like an
    // arc towards the player. When the projectile has landed, onProjectileFallCompleteHandler() removes it.
    clock.tween(projectile, FLY_TIME / 2, rt::Ease::OutQuad)
        .scaleTo(scaleAtTopOfArc((to - from).length()))
        .onComplete(this, [this, &clock, projectile] {
            clock.tween(projectile, FLY_TIME / 2, rt::Ease::InQuad).scaleTo(landingScale).onComplete(this, [this, projectile] {
                onProjectileFallCompleteHandler(*projectile);
            });
        });
}

void SpreadProjectilesAnimation::onProjectileMoveUpdateHandler(rt::DisplayObject& projectile) {
    emitParticles(fieldContainer_, getTailParticlesPresetID(), projectile.position());
}

void SpreadProjectilesAnimation::onProjectileFallCompleteHandler(rt::DisplayObject& projectile) {
    projectile.dispose();
    --flyingProjectileCount_;

    // If the flight time is already over, the last projectile ends the animation. This happens, for example, if the game was in
    // the background during the flight, because only the timer for the flight time continues there.
    if (isComplete() && flyingProjectileCount_ == 0) shutDown();
}

void SpreadProjectilesAnimation::emitParticles(rt::Sprite& layer, const char* preset, rt::Point at, double rotation) {
    if (preset) ParticleManager::createParticles(layer, preset, at.x, at.y, rotation);
}

} // namespace hollyfen
