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

// Returns false while the piece is falling, because only the cell where it lands will contain it. Also returns false after the
// piece has been collected.
bool isInItsCell(const BallPtr& piece) { return BubbleField::getInstance()->getCellByPosition(*piece->pos()).ball() == piece; }

} // namespace

SoulAbsorbAnimation::SoulAbsorbAnimation(BubbleCell& epicentre, std::vector<BallPtr> parts, double seconds)
    : SuperPowerAnimation(epicentre, std::nullopt), absorbedPieces_(std::move(parts)), absorbSeconds_(seconds) {
    std::erase(absorbedPieces_, nullptr);
}

void SoulAbsorbAnimation::start() {
    for (const BallPtr& piece : absorbedPieces_) absorbPiece(piece);
    const BallPtr specialPiece = epicentre_.ball();
    if (specialPiece) fieldContainer_.layerTop().add(specialPiece); // in front of the pieces that fly into it
    putSpecialPieceBackAfter(millisecondsOnTopLayer, specialPiece); // long after the other pieces have arrived
    const rt::Point centre = epicentre_.getCenterPoint();
    ParticleManager::createParticles(fieldContainer_, starsPreset, centre.x, centre.y);
    animationClock().afterSeconds(absorbedPieces_.empty() ? 0 : absorbSeconds_, this, [this] {
        for (const BallPtr& piece : absorbedPieces_) piece->setVisible(false);
        sendComplete();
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

void SoulAbsorbAnimation::putSpecialPieceBackAfter(int milliseconds, const BallPtr& piece) {
    rt::timers().afterMilliseconds(milliseconds, this, [this, piece] { putSpecialPieceBack(piece); });
}

// Moves the special piece from the top layer back to the field, and ends this effect. While pieces are still moving, tries again
// later.
void SoulAbsorbAnimation::putSpecialPieceBack(const BallPtr& piece) {
    const bool areOthersStillFlying = !isComplete(); // for example, because the game was in the background
    const bool isInTopLayer = piece && !piece->isDisposed() && piece->parent() == &fieldContainer_.layerTop();
    const bool isFallingOrCollected = isInTopLayer && !isInItsCell(piece);
    if (areOthersStillFlying || isFallingOrCollected) return putSpecialPieceBackAfter(putBackRetryDelayMilliseconds, piece);
    if (isInTopLayer) { // false if the piece has already left the field
        fieldContainer_.add(piece);
        fieldContainer_.getCellByPosition(*piece->pos()).updateView();
    }
    stopAndRelease();
}

} // namespace hollyfen
