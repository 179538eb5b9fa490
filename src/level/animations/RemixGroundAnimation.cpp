#include "level/animations/RemixGroundAnimation.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "base/log/Log.h"
#include "level/AtlasTextures.h"
#include "level/animations/PlayedClip.h"
#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Random.h"
#include "toolkit/particles/ParticleManager.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr double halfCell = BaseBall::SIZE / 2.0;
constexpr double sinkSeconds = 0.5, hiddenSeconds = 0.3, minRiseSeconds = 0.7;
constexpr double sunkScale = 0.25, riseStartScale = 0.1; // scale of a piece when it has sunk, and when it begins to rise
// While a piece sinks, it trembles: every `secondsBetweenShakes` seconds, it is shown at a slightly different position, at most
// `shakeDistance` pixels away in each direction.
constexpr double shakeDistance = 4, secondsBetweenShakes = 0.03;
// In the picture, the hole lies this many pixels below the middle. So the picture is shown this many pixels higher.
constexpr double holeOffset = 14;

} // namespace

// Called when the pieces are shuffled, because no move is possible. The pieces sink into the ground and come up in their new
// cells.
void RemixGroundAnimation::start() {
    Log::w("RemixGroundAnimation start");

    // Create two layers for the sand and the holes. Both are behind the pieces, and the holes are also behind the sand.
    BubbleField& field = *BubbleField::getInstance();
    sand_ = rt::make<rt::Sprite>();
    sand_->setTouchable(false);
    holes_ = rt::make<rt::Sprite>();
    field.addAt(sand_, 0);
    field.addAt(holes_, 0);

    // Let all pieces sink. They tremble meanwhile, because shakePieces() moves them a little again and again.
    for (const BallPtr& piece : pieces_) sinkPiece(piece);
    constexpr int shakeCount = int(sinkSeconds / secondsBetweenShakes);
    rt::clock().everySeconds(
        secondsBetweenShakes, this, [this] { shakePieces(); }, shakeCount);

    // When the pieces have sunk, hidePieces() continues the animation.
    rt::clock().afterSeconds(pieces_.empty() ? 0 : sinkSeconds, this, [this] { hidePieces(); });
}

void RemixGroundAnimation::sinkPiece(const BallPtr& piece) {
    PivotPoint::setToPoint(*piece, {halfCell, halfCell});
    if (const rt::TexturePtr hole = textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "sandwormHole"))
        holes_->add(makeCentredPicture(hole, {piece->x(), piece->y() - holeOffset}, 1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN));
    ParticleManager::createParticles(*sand_, "SandWormCreepingDust", piece->x(), piece->y());
    holePositions_.push_back(piece->position());
    rt::clock().tween(piece.get(), sinkSeconds, rt::Ease::InOutQuad).scaleTo(sunkScale);
}

void RemixGroundAnimation::shakePieces() {
    const auto randomShift = [] { return rt::visualRandom().between(-shakeDistance, shakeDistance); };
    for (std::size_t i = 0; i < pieces_.size(); ++i)
        pieces_[i]->setPosition(holePositions_[i].x + randomShift(), holePositions_[i].y + randomShift());
}

void RemixGroundAnimation::hidePieces() {
    holes_->dispose();
    if (pieces_.empty()) return finish();
    for (const BallPtr& piece : pieces_) piece->setVisible(false);
    rt::clock().afterSeconds(hiddenSeconds, this, [this] { showPieces(); });
}

// When the pieces are shuffled, they sink into the ground and come up in their new cells. Called when they have sunk. Lets them
// come up.
void RemixGroundAnimation::showPieces() {
    double longest = 0; // seconds until the last piece has come up
    for (const BallPtr& piece : pieces_) {
        // Each piece needs a different time. Use rt::gameplayRandom(), because this time also changes the duration of the turn.
        // With the same random seed, a turn must always take the same time.
        const double seconds = minRiseSeconds + rt::gameplayRandom().fraction();
        longest = std::max(longest, seconds);

        // Show the piece in its new cell, and let it grow from a tiny size to its normal size.
        piece->setPosition(BaseBall::SIZE * piece->pos()->x + halfCell, BaseBall::SIZE * piece->pos()->y + halfCell);
        piece->setScale(riseStartScale);
        piece->setVisible(true);
        rt::clock().tween(piece.get(), seconds, rt::Ease::OutElastic).scaleTo(1);
    }

    // End the animation when the slowest piece has come up.
    rt::clock().afterSeconds(longest, this, [this] { finish(); });
}

// Called when the shuffled pieces have come up in their new cells. Ends the animation.
void RemixGroundAnimation::finish() {
    // Put each piece exactly into its cell, in its normal size.
    for (const BallPtr& piece : pieces_) {
        rt::clock().removeTweens(piece.get()); // the piece may still be growing
        piece->correctPosition();
    }

    removeSandAndHoles();
    Log::w("RemixGroundAnimation complete");
    reportCompletionAndShutDown(); // lets the player make the next move
}

void RemixGroundAnimation::removeSandAndHoles() {
    sand_->dispose();
    holes_->dispose();
    pieces_.clear();
}

} // namespace hollyfen
