#include "level/animations/powers/SoulAbsorbAnimation.h"

#include "base/PivotPoint.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "toolkit/particles/ParticleManager.h"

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
    // Show the special piece in front of the pieces that fly into it.
    if (const BallPtr& piece = epicentre_.ball()) fieldContainer_.layerTop().add(piece);
    rt::timers().after(timeOnTop, this, [this, piece = epicentre_.ball()] { putBack(piece); });
    const rt::Point centre = epicentre_.getCenterPoint();
    ParticleManager::createParticles(fieldContainer_, stars, centre.x, centre.y);
    animationClock().after(parts_.empty() ? 0 : seconds_, this, [this] {
        for (const BallPtr& soul : parts_) soul->setVisible(false);
        complete();
    });
}

void SoulAbsorbAnimation::absorb(const BallPtr& soul) {
    PivotPoint::setToPoint(*soul, {BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0});
    fieldContainer_.layerTop().add(soul);
    ParticleManager::createParticles(fieldContainer_, stars, soul->x(), soul->y());
    animationClock()
        .tween(soul.get(), popShare * seconds_, rt::Ease::OutQuad)
        .scale(popScale)
        .onComplete([seconds = seconds_, centre = epicentre_.getCenterPoint(), soul = soul.get()] {
            animationClock().tween(soul, (1 - popShare) * seconds, rt::Ease::InQuad).moveTo(centre.x, centre.y).scale(1);
        });
}

// Moves the special piece from the top layer back to the field, and ends this effect.
void SoulAbsorbAnimation::putBack(const BallPtr& piece) {
    // While the game is in the background, timers continue, but pieces do not move. So some pieces may still be flying into the
    // special piece.
    if (!isComplete()) {
        rt::timers().after(timeToLand, this, [this, piece] { putBack(piece); });
        return;
    }
    if (!piece || piece->disposed() || piece->parent() != &fieldContainer_.layerTop()) return leave();
    BubbleCell& cell = fieldContainer_.getCellByPosition(*piece->pos());
    if (cell.ball() != piece) { // the piece is falling or being collected
        rt::timers().after(timeToLand, this, [this, piece] { putBack(piece); });
        return;
    }
    fieldContainer_.add(piece);
    cell.updateView();
    leave();
}

} // namespace hollyfen
