#include "level/animations/powers/SuperWaterwelonAnimation.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/LevelPictures.h"
#include "level/animations/GroundShake.h"
#include "level/animations/PlayedClip.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <cmath>
#include <numbers>
#include <ranges>

namespace hollyfen {

namespace {

constexpr LevelPictures pictures(Root3dAsset::ATLAS_SUPER_EFFECTS);

constexpr double cellSize = BaseBall::SIZE;
constexpr double phaseSeconds = 1;
constexpr double watermelonScale = 1.5;

constexpr double whirlSize = 8 * cellSize, whirlShrunkScale = 0.8, whirlAppearSeconds = 0.2;
constexpr double distanceAfterPull = cellSize / 2; // the whirl pulls the pieces to this distance from its middle
constexpr double pullDelayFactor = 0.01;

constexpr double blastFrameRate = 20, blastSize = 5 * cellSize, blastGrownScale = 1.2, blastRotation = 0.01 * std::numbers::pi;
constexpr double waveSize = 15 * cellSize, waveSeconds = 0.7;
constexpr const char* splinterTextures[] = {"watermelon/chunk", "watermelon/juice", "watermelon/pip", "watermelon/juice"};
constexpr int splinterCount = 36;
constexpr double splinterStartScale = 0.3, minSplinterScale = 0.7, maxSplinterScale = 1.1, minSplinterSeconds = 0.6;
constexpr double minSplinterDistance = 2 * cellSize, maxSplinterDistance = 6 * cellSize;
constexpr double shakeScale = 1.1;

} // namespace

void SuperWaterwelonAnimation::start(std::string_view phase) {
    if (phase == ABSORB)
        absorb();
    else
        explode();
}

// Pulls the surrounding pieces towards the watermelon, which swells.
void SuperWaterwelonAnimation::absorb() {
    SoundManager::addPostSound(MSound::USE_SUPER_WATERMELON_1);
    startWhirl();
    // Each piece is moved to the front. Because of the reverse order, the pieces of the first cells end up in front.
    for (const BubblePosition& position : *affectedCells_ | std::views::reverse) {
        const BubbleCell& cell = fieldContainer_.getCellByPosition(position);
        if (cell.isFrozen() || !cell.ball()) continue;
        moveToFront(cell.ball());
        if (mayMove(cell.ball())) pull(cell.ball()); // false if, for example, another animation is moving the piece
    }
    if (const BallPtr& watermelon = epicentre_.ball()) {
        PivotPoint::setToPoint(*watermelon, {cellSize / 2, cellSize / 2});
        animationClock().tween(watermelon.get(), phaseSeconds).scaleTo(watermelon->scaleX() * watermelonScale);
        moveToFront(watermelon);
    }
    fieldContainer_.on(rt::DisplayObject::FRAME, this, &SuperWaterwelonAnimation::placePulledPieces);
}

// Shows a rotating whirl. When the whirl has appeared, it begins to shrink.
void SuperWaterwelonAnimation::startWhirl() {
    whirl_ = fieldContainer_.add(rt::make<rt::Sprite>());
    whirl_->setTouchable(false);
    whirl_->setPosition(epicentre_.getCenterPoint().x, epicentre_.getCenterPoint().y);
    whirl_->setAlpha(0);
    if (const rt::TexturePtr wind = textureOf(Root3dAsset::ATLAS_SUPER_EFFECTS, "whirlwind"))
        whirl_->add(makeCentredPicture(wind, {0, 0}, whirlSize / wind->width()));
    animationClock().tween(whirl_.get(), 2 * phaseSeconds).rotateTo(std::numbers::pi);
    animationClock().tween(whirl_.get(), whirlAppearSeconds).alphaTo(1).onComplete(this, [this] { shrinkWhirl(); });
}

void SuperWaterwelonAnimation::shrinkWhirl() {
    animationClock().tween(whirl_.get(), phaseSeconds, rt::Ease::InQuad).scaleTo(whirlShrunkScale).onComplete(this, [this] {
        endPull();
    });
}

// Lets the game go on. The whirl still fades, but no longer pulls the pieces.
void SuperWaterwelonAnimation::endPull() {
    fieldContainer_.off(rt::DisplayObject::FRAME, this, &SuperWaterwelonAnimation::placePulledPieces);
    const auto disposeWhirl = [whirl = whirl_.get()] { whirl->dispose(); }; // the field owns the whirl until then
    animationClock().tween(whirl_.get(), phaseSeconds, rt::Ease::OutQuad).alphaTo(0).onComplete(disposeWhirl);
    sendCompleteAndRelease();
}

// Lets the piece rotate with the whirl and move towards the whirl's middle. For this purpose, the piece follows a guide: an
// invisible child of the whirl. placePulledPieces() moves the piece to its guide in every game step.
void SuperWaterwelonAnimation::pull(const BallPtr& piece) {
    PivotPoint::setToPoint(*piece, {cellSize / 2, cellSize / 2});
    const rt::Point start = fieldContainer_.convertPoint(piece->position(), *whirl_);
    const auto guide = whirl_->add(rt::make<rt::Sprite>());
    guide->setPosition(start.x, start.y);
    pulledPieces_.push_back({piece, guide});
    const double distance = start.length(); // from the whirl's middle
    if (distance == 0) return;
    const rt::Point end = start * (distanceAfterPull / distance);
    const double delay = std::sqrt(distance) * pullDelayFactor; // distant pieces start later
    animationClock().tween(guide.get(), phaseSeconds).delay(delay).moveTo(end.x, end.y);
}

void SuperWaterwelonAnimation::placePulledPieces() {
    for (const PulledPiece& pulled : pulledPieces_) {
        if (pulled.piece->isDisposed()) continue;
        const rt::Point place = whirl_->convertPoint(pulled.guide->position(), fieldContainer_);
        pulled.piece->setPosition(place.x, place.y);
    }
}

// Shows a wave that spreads over the whole field. The wave's picture is small, but can be enlarged because it has no sharp edges.
void SuperWaterwelonAnimation::sendWave(rt::Point centre) {
    const rt::TexturePtr& ring = pictures.texture("watermelon/wave");
    if (!ring) return;
    const auto wave = fieldContainer_.add(makeCentredPicture(ring, centre, cellSize / ring->width()));
    rt::Clock& clock = animationClock();
    clock.tween(wave.get(), waveSeconds, rt::Ease::OutQuad).scaleTo(waveSize / ring->width());
    clock.tween(wave.get(), waveSeconds / 2, rt::Ease::InQuad).delay(waveSeconds / 2).alphaTo(0).onComplete([wave = wave.get()] {
        wave->dispose();
    });
}

// Shows an explosion from which splinters of the watermelon fly in all directions.
void SuperWaterwelonAnimation::showBlast(rt::Point centre) {
    const auto& frames = pictures.frames("T-Bomb/boom");
    if (frames.empty()) return;
    const auto blast = playClip(fieldContainer_, frames, blastFrameRate, centre);
    blast->setScale(blastSize / frames.front()->width());
    animationClock()
        .tween(blast.get(), phaseSeconds, rt::Ease::OutQuad)
        .rotateTo(blastRotation)
        .scaleTo(blast->scaleX() * blastGrownScale);
    for (int i = 0; i < splinterCount; ++i) throwSplinter(centre, i);
}

// `number`: 0 to splinterCount - 1; determines the splinter's picture and roughly its direction.
void SuperWaterwelonAnimation::throwSplinter(rt::Point centre, int number) {
    rt::Random& random = rt::visualRandom();
    const double angle = 2 * std::numbers::pi * (number + random.fraction()) / splinterCount;
    const double seconds = random.between(minSplinterSeconds, phaseSeconds);
    const double distance = random.between(minSplinterDistance, maxSplinterDistance);
    const rt::Point end = centre + rt::Point{std::cos(angle), std::sin(angle)} * distance;
    const char* const texture = splinterTextures[std::size_t(number) % std::size(splinterTextures)];
    const auto splinter = makeCentredPicture(pictures.texture(texture), centre, splinterStartScale);
    splinter->setRotation(angle);
    fieldContainer_.addChildOnTop(splinter);
    const double endScale = random.between(minSplinterScale, maxSplinterScale);
    rt::Clock& clock = animationClock();
    clock.tween(splinter.get(), seconds, rt::Ease::OutQuad).moveTo(end.x, end.y).scaleTo(endScale);
    clock.tween(splinter.get(), seconds / 2).delay(seconds / 2).alphaTo(0).onComplete([splinter = splinter.get()] {
        splinter->dispose();
    });
}

// Lets the watermelon burst. The explosion throws the surrounding pieces away.
void SuperWaterwelonAnimation::explode() {
    SoundManager::addPostSound(MSound::USE_SUPER_WATERMELON_2);
    const rt::Point centre = epicentre_.getCenterPoint();
    if (const BallPtr& watermelon = epicentre_.ball()) watermelon->setVisible(false); // the watermelon has burst
    const bool affectsOtherCells = affectedCells_ != Positions{epicentre_.pos()};
    if (affectsOtherCells) sendWave(centre);
    showBlast(centre);
    shakeGround(fieldContainer_.toGlobal(epicentre_.getZeroPoint()), shakeScale);
    blastNeighboursFromEpicentre(centre, phaseSeconds, BLAST_COEF);
    rt::timers().afterMilliseconds(phaseSeconds * 1000, this, [this] { sendCompleteAndRelease(); });
}

} // namespace hollyfen
