#include "level/animations/powers/SoulAbsorbAnimation.h"

#include "base/PivotPoint.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "toolkit/particles/ParticleManager.h"

namespace hollyfen {

namespace {

constexpr double popTimeShare = 0.4, popScale = 1.2;
constexpr int millisecondsOnTopLayer = 1300, putBackRetryDelayMilliseconds = 100; // milliseconds
constexpr const char* starsPreset = "setParamsDestroyBall";

} // namespace

SoulAbsorbAnimation::SoulAbsorbAnimation(BubbleCell& epicentre, std::vector<BallPtr> parts, double seconds)
    : SuperPowerAnimation(epicentre, std::nullopt), absorbedPieces_(std::move(parts)), absorbSeconds_(seconds) {
    std::erase(absorbedPieces_, nullptr);
}

void SoulAbsorbAnimation::start() {
    for (const BallPtr& soul : absorbedPieces_) absorbPiece(soul);
    // Show the special piece in front of the pieces that fly into it.
    if (const BallPtr& piece = epicentre_.ball()) fieldContainer_.layerTop().add(piece);
    rt::timers().afterMilliseconds(millisecondsOnTopLayer, this,
                                   [this, piece = epicentre_.ball()] { putSpecialPieceBack(piece); });
    const rt::Point centre = epicentre_.getCenterPoint();
    ParticleManager::createParticles(fieldContainer_, starsPreset, centre.x, centre.y);
    animationClock().afterSeconds(absorbedPieces_.empty() ? 0 : absorbSeconds_, this, [this] {
        for (const BallPtr& soul : absorbedPieces_) soul->setVisible(false);
        sendComplete();
    });
}

void SoulAbsorbAnimation::absorbPiece(const BallPtr& soul) {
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
void SoulAbsorbAnimation::putSpecialPieceBack(const BallPtr& piece) {
    // While the game is in the background, timers continue, but pieces do not move. So some pieces may still be flying into the
    // special piece.
    if (!isComplete()) {
        rt::timers().afterMilliseconds(putBackRetryDelayMilliseconds, this, [this, piece] { putSpecialPieceBack(piece); });
        return;
    }
    if (!piece || piece->isDisposed() || piece->parent() != &fieldContainer_.layerTop()) return stopAndRelease();
    BubbleCell& cell = fieldContainer_.getCellByPosition(*piece->pos());
    if (cell.ball() != piece) { // the piece is falling or being collected
        rt::timers().afterMilliseconds(putBackRetryDelayMilliseconds, this, [this, piece] { putSpecialPieceBack(piece); });
        return;
    }
    fieldContainer_.add(piece);
    cell.updateView();
    stopAndRelease();
}

} // namespace hollyfen
