#include "level/animations/powers/SoulAbsorbAnimation.h"

#include "base/PivotPoint.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "toolkit/particles/ParticleManager.h"

namespace hollyfen {

namespace {

constexpr double popTimeShare = 0.4, popScale = 1.2;
constexpr int timeOnTopLayer = 1300, putBackRetryDelay = 100; // milliseconds
constexpr const char* starsPreset = "setParamsDestroyBall";

} // namespace

SoulAbsorbAnimation::SoulAbsorbAnimation(BubbleCell& epicentre, std::vector<BallPtr> parts, double seconds)
    : SuperPowerAnimation(epicentre, std::nullopt), absorbedPieces_(std::move(parts)), absorbSeconds_(seconds) {
    std::erase(absorbedPieces_, nullptr);
}

void SoulAbsorbAnimation::start() {
    for (const BallPtr& soul : absorbedPieces_) absorb(soul);
    // Show the special piece in front of the pieces that fly into it.
    if (const BallPtr& piece = epicentre_.ball()) fieldContainer_.layerTop().add(piece);
    rt::timers().after(timeOnTopLayer, this, [this, piece = epicentre_.ball()] { putBack(piece); });
    const rt::Point centre = epicentre_.getCenterPoint();
    ParticleManager::createParticles(fieldContainer_, starsPreset, centre.x, centre.y);
    animationClock().after(absorbedPieces_.empty() ? 0 : absorbSeconds_, this, [this] {
        for (const BallPtr& soul : absorbedPieces_) soul->setVisible(false);
        complete();
    });
}

void SoulAbsorbAnimation::absorb(const BallPtr& soul) {
    PivotPoint::setToPoint(*soul, {BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0});
    fieldContainer_.layerTop().add(soul);
    ParticleManager::createParticles(fieldContainer_, starsPreset, soul->x(), soul->y());
    animationClock()
        .tween(soul.get(), popTimeShare * absorbSeconds_, rt::Ease::OutQuad)
        .scaleTo(popScale)
        .onComplete([seconds = absorbSeconds_, centre = epicentre_.getCenterPoint(), soul = soul.get()] {
            animationClock().tween(soul, (1 - popTimeShare) * seconds, rt::Ease::InQuad).moveTo(centre.x, centre.y).scaleTo(1);
        });
}

// Moves the special piece from the top layer back to the field, and ends this effect.
void SoulAbsorbAnimation::putBack(const BallPtr& piece) {
    // While the game is in the background, timers continue, but pieces do not move. So some pieces may still be flying into the
    // special piece.
    if (!isComplete()) {
        rt::timers().after(putBackRetryDelay, this, [this, piece] { putBack(piece); });
        return;
    }
    if (!piece || piece->disposed() || piece->parent() != &fieldContainer_.layerTop()) return endPart();
    BubbleCell& cell = fieldContainer_.getCellByPosition(*piece->pos());
    if (cell.ball() != piece) { // the piece is falling or being collected
        rt::timers().after(putBackRetryDelay, this, [this, piece] { putBack(piece); });
        return;
    }
    fieldContainer_.add(piece);
    cell.updateView();
    endPart();
}

} // namespace hollyfen
