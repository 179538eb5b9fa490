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
constexpr double shakeScale = 1.1;

void moveToFront(const BallPtr& piece) {
    if (piece && piece->parent()) piece->parent()->setIndexOf(*piece, piece->parent()->childCount() - 1);
}

} // namespace

void SuperWaterwelonAnimation::start(std::string_view phase) {
    if (phase == ABSORB)
        absorb();
    else
        explode();
}

void SuperWaterwelonAnimation::absorb() {
    SoundManager::addPostSound(MSound::USE_SUPER_WATERMELON_1);
    startWhirl();
    for (const BubblePosition& position : *affectedCells_ | std::views::reverse) {
        const BubbleCell& reached = fieldContainer_.getCellByPosition(position);
        if (reached.isFrozen() || !reached.ball()) continue;
        moveToFront(reached.ball());
        if (hasReserved(reached.ball())) pull(reached.ball());
    }
    if (const BallPtr& watermelon = epicentre_.ball()) {
        PivotPoint::setToPoint(*watermelon, {cellSize / 2, cellSize / 2});
        animationClock().tween(watermelon.get(), phaseSeconds).scaleTo(watermelon->scaleX() * watermelonScale);
        moveToFront(watermelon);
    }
    fieldContainer_.on(rt::DisplayObject::FRAME, this, &SuperWaterwelonAnimation::placePulledPieces);
}

void SuperWaterwelonAnimation::startWhirl() {
    whirl_ = fieldContainer_.add(rt::make<rt::Sprite>());
    whirl_->setTouchable(false);
    whirl_->setPosition(epicentre_.getCenterPoint().x, epicentre_.getCenterPoint().y);
    whirl_->setAlpha(0);
    if (const rt::TexturePtr wind = textureOf(Root3dAsset::ATLAS_SUPER_EFFECTS, "whirlwind"))
        whirl_->add(makeCentredPicture(wind, {0, 0}, whirlSize / wind->width()));
    rt::Clock& clock = animationClock();
    clock.tween(whirl_.get(), 2 * phaseSeconds).rotateTo(std::numbers::pi);
    clock.tween(whirl_.get(), whirlAppearSeconds).alphaTo(1).onComplete(this, [this, &clock] {
        clock.tween(whirl_.get(), phaseSeconds, rt::Ease::InQuad).scaleTo(whirlShrunkScale).onComplete(this, [this, &clock] {
            fieldContainer_.off(rt::DisplayObject::FRAME, this);
            clock.tween(whirl_.get(), phaseSeconds, rt::Ease::OutQuad).alphaTo(0).onComplete([whirl = whirl_.get()] {
                whirl->dispose();
            });
            sendCompleteAndRelease();
        });
    });
}

void SuperWaterwelonAnimation::pull(const BallPtr& piece) {
    PivotPoint::setToPoint(*piece, {cellSize / 2, cellSize / 2});
    PulledPiece& pulled = pulledPieces_.emplace_back(piece, fieldContainer_.convertPoint(piece->position(), *whirl_));
    const double distance = pulled.positionInWhirl.length();
    if (distance == 0) return;
    const rt::Point end = pulled.positionInWhirl * (distanceAfterPull / distance);
    animationClock()
        .tween(this, phaseSeconds)
        .to(pulled.positionInWhirl.x, end.x)
        .to(pulled.positionInWhirl.y, end.y)
        .delay(std::sqrt(distance) * pullDelayFactor);
}

void SuperWaterwelonAnimation::placePulledPieces() {
    for (const PulledPiece& pulled : pulledPieces_) {
        if (pulled.piece->isDisposed()) continue;
        const rt::Point place = whirl_->convertPoint(pulled.positionInWhirl, fieldContainer_);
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

void SuperWaterwelonAnimation::showBlast(rt::Point centre) {
    const auto& frames = pictures.frames("T-Bomb/boom");
    if (frames.empty()) return;
    rt::Clock& clock = animationClock();
    const auto fadeAway = [&clock](rt::DisplayObject* picture, double seconds) {
        clock.tween(picture, seconds / 2).delay(seconds / 2).alphaTo(0).onComplete([picture] { picture->dispose(); });
    };
    const auto blast = playClip(fieldContainer_, frames, blastFrameRate, centre);
    blast->setScale(blastSize / frames.front()->width());
    clock.tween(blast.get(), phaseSeconds, rt::Ease::OutQuad).rotateTo(blastRotation).scaleTo(blast->scaleX() * blastGrownScale);

    rt::Random& chance = rt::visualRandom();
    for (int i = 0; i < splinterCount; ++i) {
        const double angle = 2 * std::numbers::pi * (i + chance.fraction()) / splinterCount,
                     seconds = chance.between(0.6, phaseSeconds);
        const rt::Point to = centre + rt::Point{std::cos(angle), std::sin(angle)} * chance.between(2 * cellSize, 6 * cellSize);
        const auto splinter =
            makeCentredPicture(pictures.texture(splinterTextures[std::size_t(i) % std::size(splinterTextures)]), centre, 0.3);
        splinter->setRotation(angle);
        fieldContainer_.addChildOnTop(splinter);
        clock.tween(splinter.get(), seconds, rt::Ease::OutQuad).moveTo(to.x, to.y).scaleTo(chance.between(0.7, 1.1));
        fadeAway(splinter.get(), seconds);
    }
}

void SuperWaterwelonAnimation::explode() {
    SoundManager::addPostSound(MSound::USE_SUPER_WATERMELON_2);
    const rt::Point centre = epicentre_.getCenterPoint();
    if (const BallPtr& watermelon = epicentre_.ball()) watermelon->setVisible(false); // the watermelon has burst
    // Each explosion plays this animation twice: for the watermelon's own cell and for the surrounding cells. Only the animation
    // for the surrounding cells sends a wave.
    if (affectedCells_ != Positions{epicentre_.pos()}) sendWave(centre);
    showBlast(centre);
    shakeGround(fieldContainer_.toGlobal(epicentre_.getZeroPoint()), shakeScale);
    blastNeighboursFromEpicentre(centre, phaseSeconds, BLAST_COEF);
    rt::timers().afterMilliseconds(phaseSeconds * 1000, this, [this] { sendCompleteAndRelease(); });
}

} // namespace hollyfen
