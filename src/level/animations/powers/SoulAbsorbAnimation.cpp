#include "level/animations/powers/SoulAbsorbAnimation.h"

#include "base/PivotPoint.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "toolkit/particles/ParticleManager.h"

namespace hollyfen {

namespace {

constexpr double popTimeShare = 0.4, popScale = 1.2;
constexpr int effectMilliseconds = 1300, retryDelayMilliseconds = 100;
constexpr const char* starsPreset = "setParamsDestroyBall";

} // namespace

SoulAbsorbAnimation::SoulAbsorbAnimation(BubbleCell& epicentre, std::vector<BallPtr> parts, double seconds)
    : SuperPowerAnimation(epicentre, std::nullopt), absorbedPieces_(std::move(parts)), absorbSeconds_(seconds) {
    std::erase(absorbedPieces_, nullptr);
}

// Lets the absorbed pieces fly into the special piece. The turn continues when they have arrived.
void SoulAbsorbAnimation::start() {
    for (const BallPtr& piece : absorbedPieces_) absorbPiece(piece);
    const BallPtr specialPiece = epicentre_.ball();
    if (specialPiece) fieldContainer_.layerTop().add(specialPiece); // in front of the pieces that fly into it
    cleanUpAfter(effectMilliseconds, specialPiece);                 // later, moves the special piece back to its old layer
    const rt::Point centre = epicentre_.getCenterPoint();
    ParticleManager::createParticles(fieldContainer_, starsPreset, centre.x, centre.y);
    animationClock().afterSeconds(absorbedPieces_.empty() ? 0 : absorbSeconds_, this, [this] {
        for (const BallPtr& piece : absorbedPieces_) piece->setVisible(false);
        sendComplete(); // lets the turn continue
    });
}

// Enlarges the piece for a moment, and then lets it fly into the special piece.
void SoulAbsorbAnimation::absorbPiece(const BallPtr& piece) {
    PivotPoint::setToPoint(*piece, {BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0});
    fieldContainer_.layerTop().add(piece);
    ParticleManager::createParticles(fieldContainer_, starsPreset, piece->x(), piece->y());
    animationClock()
        .tween(piece.get(), popTimeShare * absorbSeconds_, rt::Ease::OutQuad)
        .scaleTo(popScale)
        .onComplete([seconds = absorbSeconds_, centre = epicentre_.getCenterPoint(), piece = piece.get()] {
            animationClock().tween(piece, (1 - popTimeShare) * seconds, rt::Ease::InQuad).moveTo(centre.x, centre.y).scaleTo(1);
        });
}

void SoulAbsorbAnimation::cleanUpAfter(int milliseconds, const BallPtr& specialPiece) {
    rt::timers().afterMilliseconds(milliseconds, this, [this, specialPiece] { finishIfPiecesRest(specialPiece); });
}

// Moves the special piece back to the field, and ends this effect. If a piece is still moving, tries again later.
void SoulAbsorbAnimation::finishIfPiecesRest(const BallPtr& specialPiece) {
    if (isAnyPieceMoving(specialPiece)) return cleanUpAfter(retryDelayMilliseconds, specialPiece);
    putSpecialPieceBack(specialPiece);
    stopAndRelease();
}

bool SoulAbsorbAnimation::isInTopLayer(const BallPtr& piece) const {
    return piece && !piece->isDisposed() && piece->parent() == &fieldContainer_.layerTop();
}

bool SoulAbsorbAnimation::isAnyPieceMoving(const BallPtr& specialPiece) const {
    const bool areOthersFlying = !isComplete(); // for example, because the game was in the background
    if (areOthersFlying) return true;
    if (!isInTopLayer(specialPiece)) return false; // for example, because the piece has already been collected
    // While the special piece is falling or flying to a counter, no cell contains it.
    return fieldContainer_.getCellByPosition(*specialPiece->pos()).ball() != specialPiece;
}

// Moves the special piece from the top layer back to the field.
void SoulAbsorbAnimation::putSpecialPieceBack(const BallPtr& piece) {
    if (!isInTopLayer(piece)) return; // for example, because the piece has been collected
    fieldContainer_.add(piece);
    fieldContainer_.getCellByPosition(*piece->pos()).updateView();
}

} // namespace hollyfen
