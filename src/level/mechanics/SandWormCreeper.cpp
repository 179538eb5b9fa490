#include "level/mechanics/SandWormCreeper.h"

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
constexpr double circleChangeSeconds = 1;

} // namespace

void SandWormCreeper::start() {
    if (!creepTimer_) creepTimer_ = rt::clock().everySeconds(creepStepSeconds, this, [this] { creepOneStep(); });
}

void SandWormCreeper::stop() {
    rt::clock().remove(std::exchange(creepTimer_, nullptr));
    rt::clock().remove(std::exchange(dustTimer_, nullptr));
}

void SandWormCreeper::setCircle(rt::Point centre, double radius) {
    rt::clock()
        .tween(this, circleChangeSeconds, rt::Ease::OutQuad)
        .to(centre_.x, centre.x)
        .to(centre_.y, centre.y)
        .to(radius_, radius);
}

rt::Point SandWormCreeper::headPosition() const { return centre_ + rt::Point{std::cos(angle_), std::sin(angle_)} * radius_; }

void SandWormCreeper::creepOneStep() {
    rt::clock().tween(this, creepStepSeconds, rt::Ease::OutQuad).to(angle_, angle_ + creepStepAngle);
    SoundManager::playSound(MSound::WORM_CREEP);
    rt::clock().remove(dustTimer_);
    dustTimer_ = rt::clock().everySeconds(
        creepStepSeconds / dustBurstsPerCreepStep, this, [this] { raiseDust(); }, dustBurstsPerCreepStep);
}

void SandWormCreeper::raiseDust() {
    const BubbleField& field = *BubbleField::getInstance();
    const rt::Point head = headPosition();
    const BubbleCell* cell = field.getCellByCoords(field.toGlobal(head));
    const bool isSoilVisible = cell && !cell->isClosed() && !cell->isCloud() && !cell->isGlass();
    if (!isSoilVisible) return;
    for (const char* preset : {ParticlesPreset::SAND_WORM_CREEPING_SOIL, ParticlesPreset::SAND_WORM_CREEPING_DUST})
        ParticleManager::createParticles(*this, preset, head.x, head.y);
}

} // namespace hollyfen
