#include "level/mechanics/UndergroundWorm.h"

#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/field/BubbleField.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <cmath>
#include <numbers>

namespace hollyfen {

namespace {

constexpr double creepStepSeconds = 0.7, creepStepAngle = std::numbers::pi / 3;
constexpr int dustBurstsPerCreepStep = 5;
constexpr double circleTransitionSeconds = 1;

} // namespace

void UndergroundWorm::start() {
    if (!wormStepTimer_) wormStepTimer_ = rt::clock().everySeconds(creepStepSeconds, this, [this] { moveWormOneStep(); });
}

void UndergroundWorm::stop() {
    rt::clock().remove(std::exchange(wormStepTimer_, nullptr));
    rt::clock().remove(std::exchange(dustTimer_, nullptr));
}

void UndergroundWorm::setCircle(rt::Point centre, double radius) {
    rt::clock()
        .tween(this, circleTransitionSeconds, rt::Ease::OutQuad)
        .to(centre_.x, centre.x)
        .to(centre_.y, centre.y)
        .to(radius_, radius);
}

rt::Point UndergroundWorm::headPosition() const { return centre_ + rt::Point{std::cos(angle_), std::sin(angle_)} * radius_; }

// Called every 0.7 seconds while the sand worm creeps in a circle under the ground. Moves the worm by a sixth of the circle.
void UndergroundWorm::moveWormOneStep() {
    rt::clock().tween(this, creepStepSeconds, rt::Ease::OutQuad).to(angle_, angle_ + creepStepAngle);
    SoundManager::playSound(MSound::WORM_CREEP);

    // During this step, let the worm throw up soil five times. First stop the timer of the previous step.
    rt::clock().remove(dustTimer_);
    dustTimer_ = rt::clock().everySeconds(
        creepStepSeconds / dustBurstsPerCreepStep, this, [this] { raiseDust(); }, dustBurstsPerCreepStep);
}

// Shows the soil and dust that the sand worm throws up while it creeps under the ground.
void UndergroundWorm::raiseDust() {
    // Find the cell above the worm's head.
    const BubbleField& field = *BubbleField::getInstance();
    const rt::Point head = headPosition();
    const BubbleCell* cell = field.getCellByCoords(field.toGlobal(head));

    // Show nothing if the worm is outside the field, or if a cloud or glass covers the soil.
    const bool isSoilVisible = cell && !cell->isClosed() && !cell->isCloud() && !cell->isGlass();
    if (!isSoilVisible) return;

    for (const char* preset : {ParticlesPreset::SAND_WORM_CREEPING_SOIL, ParticlesPreset::SAND_WORM_CREEPING_DUST})
        ParticleManager::createParticles(*this, preset, head.x, head.y);
}

} // namespace hollyfen
