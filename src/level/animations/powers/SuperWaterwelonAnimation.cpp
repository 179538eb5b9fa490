#include "level/animations/powers/SuperWaterwelonAnimation.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/AtlasTextures.h"
#include "level/animations/GroundShake.h"
#include "level/animations/PlayedClip.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <cmath>
#include <numbers>

namespace hollyfen {

namespace {

constexpr AtlasTextures pictures(Root3dAsset::ATLAS_SUPER_EFFECTS);

constexpr double cellSize = BaseBall::SIZE;
constexpr double animationSeconds = 1;
constexpr double watermelonScale = 1.5;

constexpr double whirlSize = 8 * cellSize, whirlShrunkScale = 0.8, whirlAppearSeconds = 0.2;
constexpr double endDistance = cellSize / 2; // the whirl pulls the pieces to this distance from its middle
constexpr double pullDelayFactor = 0.01;

constexpr double blastFrameRate = 20, blastSize = 5 * cellSize, blastGrowFactor = 1.2, blastRotation = 0.01 * std::numbers::pi;
constexpr double waveSize = 15 * cellSize, waveSeconds = 0.7;
constexpr const char* splinterTextures[] = {"watermelon/chunk", "watermelon/juice", "watermelon/pip", "watermelon/juice"};
constexpr int splinterCount = 36;
constexpr double splinterStartScale = 0.3, minSplinterScale = 0.7, maxSplinterScale = 1.1, minSplinterSeconds = 0.6;
constexpr double minSplinterDistance = 2 * cellSize, maxSplinterDistance = 6 * cellSize;
constexpr double shakeScale = 1.1;

} // namespace

void SuperWaterwelonAnimation::start(std::string_view phase) {
    if (phase == PULL_IN)
        pullInPieces();
    else
        explode();
}

// Called when a super watermelon takes effect. The watermelon swells, and a whirl pulls the surrounding pieces towards it. Later,
// explode() throws these pieces out again.
void SuperWaterwelonAnimation::pullInPieces() {
    SoundManager::addPostSound(MSound::USE_SUPER_WATERMELON_1);
    startWhirl();

    // Pull the surrounding pieces towards the watermelon, in front of all other pieces.
    moveSurroundingPiecesToFront();
    for (const BallPtr& piece : movablePieces()) pull(piece);

    // Let the watermelon grow around its middle, in front of the pulled pieces.
    if (const BallPtr& watermelon = epicentre_.ball()) {
        PivotPoint::setToPoint(*watermelon, {cellSize / 2, cellSize / 2});
        animationClock().tween(watermelon.get(), animationSeconds).scaleTo(watermelon->scaleX() * watermelonScale);
        moveToFront(watermelon);
    }

    // Move the pulled pieces together with the whirl in every game step. stopPullingPieces() ends this when the whirl has shrunk.
    fieldContainer_.on(rt::DisplayObject::FRAME, this, &SuperWaterwelonAnimation::placePulledPieces);
}

// Called when a super watermelon begins to pull in the surrounding pieces. Shows a rotating whirl around the watermelon.
void SuperWaterwelonAnimation::startWhirl() {
    // Create the whirl at the watermelon. At first, it is transparent.
    whirl_ = fieldContainer_.add(rt::make<rt::Sprite>());
    whirl_->setTouchable(false);
    whirl_->setPosition(epicentre_.getCenterPoint().x, epicentre_.getCenterPoint().y);
    whirl_->setAlpha(0);
    if (const rt::TexturePtr wind = textureOf(Root3dAsset::ATLAS_SUPER_EFFECTS, "whirlwind"))
        whirl_->add(makeCentredPicture(wind, {0, 0}, whirlSize / wind->width()));

    // The whirl makes half a turn. Meanwhile, it quickly becomes visible, and then begins to shrink.
    animationClock().tween(whirl_.get(), 2 * animationSeconds).rotateTo(std::numbers::pi);
    animationClock().tween(whirl_.get(), whirlAppearSeconds).alphaTo(1).onComplete(this, [this] { shrinkWhirl(); });
}

void SuperWaterwelonAnimation::shrinkWhirl() {
    animationClock().tween(whirl_.get(), animationSeconds, rt::Ease::InQuad).scaleTo(whirlShrunkScale).onComplete(this, [this] {
        stopPullingPieces();
    });
}

// Lets the game go on. The whirl still fades, but no longer pulls the pieces.
void SuperWaterwelonAnimation::stopPullingPieces() {
    fieldContainer_.off(rt::DisplayObject::FRAME, this, &SuperWaterwelonAnimation::placePulledPieces);
    const auto disposeWhirl = [whirl = whirl_.get()] { whirl->dispose(); }; // the field owns the whirl until then
    animationClock().tween(whirl_.get(), animationSeconds, rt::Ease::OutQuad).alphaTo(0).onComplete(disposeWhirl);
    reportCompletionAndShutDown();
}

// Called for each piece that the whirl of a super watermelon pulls in. The piece then circles with the whirl and comes closer to
// the whirl's middle.
void SuperWaterwelonAnimation::pull(const BallPtr& piece) {
    PivotPoint::setToPoint(*piece, {cellSize / 2, cellSize / 2}); // from now on, position() is the middle of the piece
    const rt::Point positionInWhirl = fieldContainer_.localToOther(piece->position(), *whirl_);
    pulledPieces_.push_back({piece, addInvisibleGuide(positionInWhirl)}); // in every game step, the piece moves to its guide
}

// Called for each piece that the whirl of a super watermelon pulls in. Adds an invisible object to the whirl, which the piece
// follows. This guide turns with the whirl, and also moves towards the whirl's middle. `start`: position of the piece, seen from
// the whirl's middle.
rt::SpritePtr SuperWaterwelonAnimation::addInvisibleGuide(rt::Point start) {
    const auto guide = whirl_->add(rt::make<rt::Sprite>());
    guide->setPosition(start.x, start.y);

    // If the guide is not in the middle yet, let it move straight towards the middle. It stops half a cell before it.
    const double distance = start.length();
    if (distance > 0) {
        const rt::Point end = start * (endDistance / distance);
        const double delay = std::sqrt(distance) * pullDelayFactor; // distant pieces start later, for example after 0.1 seconds
        animationClock().tween(guide.get(), animationSeconds).delay(delay).moveTo(end.x, end.y);
    }
    return guide;
}

void SuperWaterwelonAnimation::placePulledPieces() {
    for (const PulledPiece& pulled : pulledPieces_) {
        if (pulled.piece->isDisposed()) continue;
        const rt::Point place = whirl_->localToOther(pulled.invisibleGuide->position(), fieldContainer_);
        pulled.piece->setPosition(place.x, place.y);
    }
}

// Called when a super watermelon explodes. Shows a ring-shaped wave that spreads over the whole field.
void SuperWaterwelonAnimation::sendWave(rt::Point centre) {
    const rt::TexturePtr& ring = pictures.texture("watermelon/wave");
    if (!ring) return;

    // At first, the wave is as large as one cell.
    const auto wave = fieldContainer_.add(makeCentredPicture(ring, centre, cellSize / ring->width()));

    // Let the wave grow. In the second half of this time, it also fades. Then remove it.
    rt::Clock& clock = animationClock();
    clock.tween(wave.get(), waveSeconds, rt::Ease::OutQuad).scaleTo(waveSize / ring->width());
    clock.tween(wave.get(), waveSeconds / 2, rt::Ease::InQuad).delay(waveSeconds / 2).alphaTo(0).onComplete([wave = wave.get()] {
        wave->dispose();
    });
}

// Called when a super watermelon explodes. Shows the explosion, from which splinters of the watermelon fly in all directions.
void SuperWaterwelonAnimation::showBlast(rt::Point centre) {
    const auto& frames = pictures.frames("T-Bomb/boom");
    if (frames.empty()) return;

    // Play the explosion. At the end, it removes itself.
    const auto blast = playClip(fieldContainer_, frames, blastFrameRate, centre);
    blast->setScale(blastSize / frames.front()->width());

    // Meanwhile, the explosion turns and grows a little.
    animationClock()
        .tween(blast.get(), animationSeconds, rt::Ease::OutQuad)
        .rotateTo(blastRotation)
        .scaleTo(blast->scaleX() * blastGrowFactor);

    for (int i = 0; i < splinterCount; ++i) throwSplinter(centre, i);
}

// Called for each splinter when a super watermelon explodes. Lets the splinter fly away from the watermelon. `number`: 0 for the
// first splinter, splinterCount - 1 for the last one.
void SuperWaterwelonAnimation::throwSplinter(rt::Point centre, int number) {
    // Choose a random direction, duration and distance. Each of the 36 splinters has its own range of directions: 0 to 10 degrees
    // for the first splinter, 10 to 20 degrees for the second one, and so on.
    rt::Random& random = rt::visualRandom();
    const double angle = 2 * std::numbers::pi * (number + random.fraction()) / splinterCount;
    const double seconds = random.between(minSplinterSeconds, animationSeconds);
    const double distance = random.between(minSplinterDistance, maxSplinterDistance);
    const rt::Point end = centre + rt::Point{std::cos(angle), std::sin(angle)} * distance;

    // Create the splinter in the middle of the watermelon.
    const char* const texture = splinterTextures[std::size_t(number) % std::size(splinterTextures)];
    const auto splinter = makeCentredPicture(pictures.texture(texture), centre, splinterStartScale);
    splinter->setRotation(angle);
    fieldContainer_.addChildOnTop(splinter);

    // Let the splinter fly and grow. In the second half of the flight, it also fades. Then remove it.
    const double endScale = random.between(minSplinterScale, maxSplinterScale);
    rt::Clock& clock = animationClock();
    clock.tween(splinter.get(), seconds, rt::Ease::OutQuad).moveTo(end.x, end.y).scaleTo(endScale);
    clock.tween(splinter.get(), seconds / 2).delay(seconds / 2).alphaTo(0).onComplete([splinter = splinter.get()] {
        splinter->dispose();
    });
}

// Called when a super watermelon explodes, after pullInPieces() has pulled in the surrounding pieces. The explosion throws these
// pieces away.
void SuperWaterwelonAnimation::explode() {
    SoundManager::addPostSound(MSound::USE_SUPER_WATERMELON_2);

    // Hide the watermelon, because it has burst.
    const rt::Point centre = epicentre_.getCenterPoint();
    if (const BallPtr& watermelon = epicentre_.ball()) watermelon->setVisible(false);

    // If the explosion reaches other cells than the watermelon's own cell, a wave spreads over the field.
    const bool reachesOtherCells = affectedCells_ != Positions{epicentre_.pos()};
    if (reachesOtherCells) sendWave(centre);

    // Show the explosion, shake the screen and throw the pieces away. All this happens at the same time.
    showBlast(centre);
    shakeGround(fieldContainer_.toGlobal(epicentre_.getZeroPoint()), shakeScale);
    blastNeighboursFromEpicentre(centre, animationSeconds, BLAST_COEF);

    // Then let the turn go on.
    rt::timers().afterMilliseconds(animationSeconds * 1000, this, [this] { reportCompletionAndShutDown(); });
}

} // namespace hollyfen
