#include "toolkit/particles/ParticlePack.h"

#include "base/TimeoutUtil.h"
#include "runtime/data/Random.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace hollyfen {
namespace {

double randomAtInterval(double from, double to) { return from + (to - from) * rt::visualRandom().fraction(); }

// Returns a random angle in radians. 360 radians are about 57 turns, so the particles point in all directions.
double randomDirection() { return randomAtInterval(0, 360); }

double toRadians(double degrees) { return degrees * std::numbers::pi / 180; }

// The presets contain speeds per second. The particles need speeds per game step.
double perStep(double perSecond) { return perSecond / TimeoutUtil::frameRate; }

rt::Blend randomBlendMode() { return rt::visualRandom().fraction() > 0.5 ? rt::Blend::Add : rt::Blend::Normal; }

// Returns a random point in a circle around (0, 0). Points near the left and right edges are more likely than other points.
rt::Point randomVectorInArea(double radius) {
    const double x = randomAtInterval(-radius, radius);
    const double maxY = std::sqrt(radius * radius - x * x); // the edge of the circle at this x
    return {x, randomAtInterval(-maxY, maxY)};
}

} // namespace

void ParticleState::doFrame(bool shrinksBack) {
    x += speedVector.x;
    y += speedVector.y;
    speedVector = speedVector + accelerationVector;
    speedVector.y += fallAcceleration;
    rotation += rotationAngleSpeed;
    scale += shrinksBack ? -sizeChangeSpeed : sizeChangeSpeed;
}

ParticlePack::ParticlePack() : drawBatch_(rt::make<rt::QuadBatch>()) { drawBatch_->setTouchable(false); }

// Called when an effect starts. Creates its particles. `preset` describes them, `image` is the picture of each particle, and `at`
// is the middle of the effect. `rotation`: the angle of the particles in radians; 0: the preset decides.
void ParticlePack::setParam(const ParticlesPreset& preset, rt::TexturePtr image, rt::Point at, double rotation) {
    image_ = std::move(image);
    drawBatch_->setBlend(preset.blendMode ? *preset.blendMode : randomBlendMode());

    // Choose a random lifetime for the whole effect, and convert it from seconds to game steps.
    const double lifeTimeSeconds = preset.lifeTimeMaxSeconds * randomAtInterval(ParticlesPreset::lifeTimeMinPart, 1);
    lifeTimeFrames_ = std::max(1, int(lifeTimeSeconds * TimeoutUtil::frameRate));
    frameCounter_ = lifeTimeFrames_; // counts down to 0

    // During this time, the alpha value changes evenly from its start value to its end value.
    alpha_ = preset.startAlphaCoef;
    transparencyChangeSpeed_ = (preset.endAlphaCoef - preset.startAlphaCoef) / lifeTimeFrames_;

    isSizeCycled_ = preset.isSizeCycled; // true: the particles return to their start size in the second half of their lifetime
    for (int i = 0; i < preset.particlesCount; ++i) particles_.push_back(createParticle(preset, at, rotation));
}

// Creates one particle with random start values. `preset` contains the limits of these values. The preset gives all speeds per
// second, but the particle needs them per game step. perStep() converts them.
ParticleState ParticlePack::createParticle(const ParticlesPreset& preset, rt::Point at, double rotation) const {
    // Choose the place, the speed and the direction.
    const rt::Point place = at + randomVectorInArea(preset.startRadius);
    const double speed = perStep(randomAtInterval(preset.speedAbsMin, preset.speedAbsMax));
    const double direction = toRadians(randomAtInterval(preset.speedAngleMin, preset.speedAngleMax));

    ParticleState state;
    state.x = place.x;
    state.y = place.y;
    state.speedVector = {speed * std::cos(direction), speed * std::sin(direction)};

    // The particle becomes faster or slower during its lifetime. `endSpeedCoef` is its end speed divided by its start speed.
    // Divide the whole change by the number of game steps, because a part of it is added in each step.
    state.accelerationVector = state.speedVector * ((preset.endSpeedCoef - 1) / lifeTimeFrames_);

    // The particle also falls, faster and faster. Its downward speed (in units per game step) grows by `gravitationalConstant` in
    // each second. Convert this to the growth in each game step.
    state.fallAcceleration = perStep(preset.gravitationalConstant);

    // Choose the angle, and how fast the particle rotates.
    const bool hasRandomRotation = rotation == 0 && preset.randomAngle;
    state.rotation = hasRandomRotation ? randomDirection() : rotation;
    state.rotationAngleSpeed = perStep(randomAtInterval(preset.rotationAngleSpeedMin, preset.rotationAngleSpeedMax));

    // Choose the size. It changes evenly until the end of the particle's lifetime. If `isSizeCycled` is true, it changes twice as
    // fast, and returns to the start size in the second half of the lifetime.
    state.scale = randomAtInterval(preset.startSizeCoefMin, preset.startSizeCoefMax);
    state.sizeChangeSpeed = state.scale * (preset.endSizeMultiplier - 1) / lifeTimeFrames_;
    if (preset.isSizeCycled) state.sizeChangeSpeed *= 2;
    return state;
}

bool ParticlePack::doFrame() {
    --frameCounter_;
    draw();
    alpha_ += transparencyChangeSpeed_;
    const bool shrinksBack = isSizeCycled_ && frameCounter_ < lifeTimeFrames_ / 2.0;
    for (ParticleState& particle : particles_) particle.doFrame(shrinksBack);
    return frameCounter_ > 0;
}

// Called in each game step. Updates the list of pictures that are drawn on the screen: one picture for each particle.
void ParticlePack::draw() {
    drawBatch_->quads.clear();
    const double halfWidth = image_ ? image_->width() / 2 : 0, halfHeight = image_ ? image_->height() / 2 : 0;
    for (const ParticleState& particle : particles_) {
        // The matrix scales and rotates the picture around its centre. It also moves this centre to the particle's position.
        const double cos = particle.scale * std::cos(particle.rotation), sin = particle.scale * std::sin(particle.rotation);
        const rt::Matrix place{cos,
                               sin,
                               -sin,
                               cos,
                               particle.x - cos * halfWidth + sin * halfHeight,
                               particle.y - sin * halfWidth - cos * halfHeight};

        drawBatch_->quads.push_back({image_, place, 0xffffff, float(alpha_)});
    }
}

// Called when the effect has ended. Removes its particles, so that this object can be used for another effect.
void ParticlePack::resetForReuse() {
    particles_.clear();
    image_ = nullptr;

    // `drawBatch_` shows the particles on the screen. If the effect's container was disposed, `drawBatch_` was disposed with it.
    // Then start with a new object.
    if (drawBatch_->isDisposed()) {
        *this = ParticlePack();
    } else {
        drawBatch_->quads.clear();
        drawBatch_->removeFromParent();
    }
}

} // namespace hollyfen
