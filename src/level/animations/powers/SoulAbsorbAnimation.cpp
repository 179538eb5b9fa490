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

// Called when a match creates a special piece, for example a bomb. Lets the other pieces of the match fly into the special piece.
void SoulAbsorbAnimation::start() {
    for (const BallPtr& piece : absorbedPieces_) absorbPiece(piece);

    // Move the special piece to the layer of the flying pieces, in front of them. cleanUpAfter() moves it back later.
    const BallPtr specialPiece = epicentre_.ball();
    if (specialPiece) fieldContainer_.layerTop().add(specialPiece);
    cleanUpAfter(effectMilliseconds, specialPiece);

    // Let stars fly from the special piece.
    const rt::Point centre = epicentre_.getCenterPoint();
    ParticleManager::createParticles(fieldContainer_, starsPreset, centre.x, centre.y);

    // When the other pieces have arrived, hide them and let the turn continue.
    animationClock().afterSeconds(absorbedPieces_.empty() ? 0 : absorbSeconds_, this, [this] {
        for (const BallPtr& piece : absorbedPieces_) piece->setVisible(false);
        reportCompletion(); // lets the turn continue
    });
}

// Called for each piece that becomes part of a special piece. Lets the piece fly into the special piece.
void SoulAbsorbAnimation::absorbPiece(const BallPtr& piece) {
    // Move the piece to a layer in front of the field, and let stars fly from it.
    PivotPoint::setToPoint(*piece, {BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0}); // the piece grows around its middle
    fieldContainer_.layerTop().add(piece);
    ParticleManager::createParticles(fieldContainer_, starsPreset, piece->x(), piece->y());

    // Let the piece grow for a moment. Then it flies to the special piece and shrinks to its normal size. When it has arrived,
    // start() hides it.
    animationClock()
        .tween(piece.get(), popTimeShare * absorbSeconds_, rt::Ease::OutQuad)
        .scaleTo(popScale)
        .onComplete([seconds = absorbSeconds_, centre = epicentre_.getCenterPoint(), piece = piece.get()] {
            animationClock().tween(piece, (1 - popTimeShare) * seconds, rt::Ease::InQuad).moveTo(centre.x, centre.y).scaleTo(1);
        });
}

void SoulAbsorbAnimation::cleanUpAfter(int milliseconds, const BallPtr& specialPiece) {
    rt::timers().afterMilliseconds(milliseconds, this, [this, specialPiece] { finishIfNoPieceMoves(specialPiece); });
}

// Moves the special piece back to the field, and ends this effect. If a piece is still moving, tries again later.
void SoulAbsorbAnimation::finishIfNoPieceMoves(const BallPtr& specialPiece) {
    if (isAnyPieceMoving(specialPiece)) return cleanUpAfter(retryDelayMilliseconds, specialPiece);
    putSpecialPieceBack(specialPiece);
    shutDown();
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
