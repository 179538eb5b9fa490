#include "games/bubble/animations/SoulAbsorbAnimation.h"

#include "games/bubble/BubbleField.h"
#include "games/bubble/balls/BaseBall.h"
#include "particle/ParticleManager.h"
#include "utils/PivotPoint.h"

namespace hollyfen {

namespace {

constexpr double popShare = 0.4, popScale = 1.2;
constexpr int timeOnTop = 1300, timeToLand = 100; // milliseconds
constexpr const char* stars = "setParamsDestroyBall";

} // namespace

SoulAbsorbAnimation::SoulAbsorbAnimation(BubbleCell& epicentre, std::vector<BallPtr> parts, double seconds)
    : SuperPowerAnimation(epicentre, std::nullopt), parts_(std::move(parts)), seconds_(seconds) {
    std::erase(parts_, nullptr);
}

void SoulAbsorbAnimation::start() {
    for (const BallPtr& soul : parts_) absorb(soul);
    if (const BallPtr& piece = _epicentre.ball()) _fieldContainer.layerTop().add(piece); // over the souls that fly into it
    rt::timers().after(timeOnTop, this, [this, piece = _epicentre.ball()] { putBack(piece); });
    const rt::Point centre = _epicentre.getCenterPoint();
    ParticleManager::createParticles(_fieldContainer, stars, centre.x, centre.y);
    animationClock().after(parts_.empty() ? 0 : seconds_, this, [this] {
        for (const BallPtr& soul : parts_) soul->setVisible(false);
        complete();
    });
}

void SoulAbsorbAnimation::absorb(const BallPtr& soul) {
    PivotPoint::setToPoint(*soul, {BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0});
    _fieldContainer.layerTop().add(soul);
    ParticleManager::createParticles(_fieldContainer, stars, soul->x(), soul->y());
    animationClock()
        .tween(soul.get(), popShare * seconds_, rt::Ease::OutQuad)
        .scale(popScale)
        .onComplete([seconds = seconds_, centre = _epicentre.getCenterPoint(), soul = soul.get()] {
            animationClock().tween(soul, (1 - popShare) * seconds, rt::Ease::InQuad).moveTo(centre.x, centre.y).scale(1);
        });
}

// By then the piece may be gone, or on its way to a counter; it goes back only as a piece of the field.
void SoulAbsorbAnimation::putBack(const BallPtr& piece) {
    if (!isComplete()) { // the game is in the background, where timers go on and the souls stand still
        rt::timers().after(timeToLand, this, [this, piece] { putBack(piece); });
        return;
    }
    if (!piece || piece->disposed() || piece->parent() != &_fieldContainer.layerTop()) return releaseEffect(*this);
    BubbleCell& cell = _fieldContainer.getCellByPosition(*piece->pos());
    if (cell.ball() != piece) { // falling, or being collected
        rt::timers().after(timeToLand, this, [this, piece] { putBack(piece); });
        return;
    }
    _fieldContainer.add(piece);
    cell.updateView();
    releaseEffect(*this);
}

} // namespace hollyfen
