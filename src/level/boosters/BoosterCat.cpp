#include "level/boosters/BoosterCat.h"

#include "base/TimeoutUtil.h"
#include "base/sound/SoundManager.h"
#include "level/balls/BaseBall.h"
#include "level/boosters/SkelCat.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

namespace hollyfen {

namespace {

constexpr int framesUntilLanding = 45, gustCount = 6;
constexpr int bottomRow = BubbleField::FIELD_SIZE - 1;
constexpr double secondsPerRow = 0.25, minFallSeconds = 0.5;
// Falling pieces drift sideways at a random speed: up to half of this value to the left or to the right, in pixels per second.
// Where the pieces land changes the duration of the turn. So the speed comes from rt::gameplayRandom().
constexpr double driftSpeedRange = 300;

// Called when a piece begins to fall. After a third of the fall, makes the piece dizzy, and lets it drift sideways until it
// lands.
void driftDuringFall(BaseBall& piece, double fallSeconds) {
    rt::timers().afterMilliseconds(1000 * fallSeconds / 3, &piece, [&piece, seconds = 2 * fallSeconds / 3] {
        piece.addContusion();
        const double distance = driftSpeedRange * seconds * (rt::gameplayRandom().fraction() - 0.5);
        rt::clock().tween(&piece, seconds).moveXTo(piece.x() + distance);
    });
}

} // namespace

void BoosterCat::applyToCell(BubbleCell* target) {
    ManualBooster::applyToCell(target);
    affectedCells_ = BubbleField::getInstance()->getCellsWithBallsOfType(target->ball()->type);
    jump();
    TimeoutUtil::callAfterFrames(
        this, framesUntilLanding, [this] { dropPieces(); }, TimeoutUtil::Cancellable::No);
}

// The player has used the booster "cat" on a cell. A cat jumps onto this cell. Shows the cat in front of the pieces. Its landing
// causes a gust of wind, which is shown behind the pieces.
void BoosterCat::jump() {
    keepScreenFromRotating(); // until the booster has ended
    BubbleField& field = *BubbleField::getInstance();
    const rt::Point place = cell()->getCenterPoint();

    // The pictures of the wind are parts of the animated cat. Move them into a sprite of their own, so that they can be behind
    // the pieces. The cat's animation still moves the pictures.
    const auto cat = rt::make<SkelCat>();
    const auto wind = rt::make<rt::Sprite>();
    for (int i = 1; i <= gustCount; ++i)
        if (rt::DisplayObject* const gust = cat->getBone("TB_FX_MAGIC_WIND_SPRITE_13_" + std::to_string(i)))
            wind->add(gust->sharedPointer());

    // Show the wind behind the pieces, and the cat in front of them.
    wind->setTouchable(false);
    wind->setPosition(place.x, place.y);
    field.addAt(wind, 0); // 0: behind everything else in the field
    cat->setPosition(place.x, place.y);
    field.addChildOnTop(cat);

    // Start the animation. When the cat disappears, remove the wind, too.
    cat->on(rt::DisplayObject::REMOVED_FROM_STAGE, wind.get(), &rt::Sprite::dispose);
    playOnce(*cat, SkelCat::CAT_JUMPIN); // also removes the cat at the end
    SoundManager::playSound(MSound::BOOSTER_CAT);
}

// The player has used the booster "cat" on a piece. It collects all pieces of the same type (`affectedCells_`). Called when the
// cat has landed on the field. Lets these pieces fall to the bottom, before they are collected.
void BoosterCat::dropPieces() {
    for (const BubbleCell* const affected : affectedCells_) {
        const BallPtr& piece = affected->ball();
        if (!piece || affected->isFrozen()) continue;
        piece->affectedBySuperPower = piece->affectedByCatBooster = true; // keeps other effects away from this piece

        // Bombs and super vegetables stay in their cells, because they will explode there.
        const bool explodesInItsCell = piece->canBeActivated();
        if (!explodesInItsCell) dropPiece(*piece); // also increases `fallingPieceCount_`
    }

    // Usually, the last falling piece calls onPiecesLanded(). If no piece falls, call it now.
    if (fallingPieceCount_ == 0) onPiecesLanded();
}

// The booster "cat" collects all pieces of one type. Called for each of these pieces, except for bombs and super vegetables, when
// the cat has landed on the field. Lets the piece fall to the bottom row. When the last piece has landed, the booster collects
// all of them.
void BoosterCat::dropPiece(BaseBall& piece) {
    ++fallingPieceCount_;
    if (piece.parent()) piece.parent()->add(piece.sharedPointer()); // moves the piece in front of all other pieces

    // Let the piece fall. A piece from a higher row needs more time.
    const double seconds = minFallSeconds + (bottomRow - int(piece.pos()->y)) * secondsPerRow;
    rt::clock().tween(&piece, seconds, rt::Ease::OutBounce).moveYTo(bottomRow * BaseBall::SIZE);
    driftDuringFall(piece, seconds); // the piece also moves to the left or right

    // When the piece has landed, stop it. After the last piece, continue with the booster.
    rt::clock().afterSeconds(seconds, this, [this, fallen = piece.sharedPointer()] {
        rt::clock().removeTweens(fallen.get());
        if (--fallingPieceCount_ == 0) onPiecesLanded();
    });
}

void BoosterCat::onPiecesLanded() {
    markAnimationAsEnded();
    reportCompletionAndShutDown();
}

} // namespace hollyfen
