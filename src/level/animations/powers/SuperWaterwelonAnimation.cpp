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

constexpr double cell = BaseBall::SIZE;
constexpr double phaseSeconds = 1;
constexpr double watermelonScale = 1.5;

constexpr double whirlSize = 8 * cell, whirlShrunk = 0.8, whirlAppears = 0.2; // whirlAppears: seconds
constexpr double pulledTo = cell / 2; // the whirl pulls the pieces to this distance from its middle
constexpr double delayOfDistance = 0.01;

constexpr double blastRate = 20, blastSize = 5 * cell, blastGrown = 1.2, blastTurn = 0.01 * std::numbers::pi;
constexpr double waveSize = 15 * cell, waveSeconds = 0.7;
constexpr const char* splinters[] = {"watermelon/chunk", "watermelon/juice", "watermelon/pip", "watermelon/juice"};
constexpr int splinterCount = 36;
constexpr double shake = 1.1;

void raise(const BallPtr& piece) {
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
    turnWhirl();
    for (const BubblePosition& position : *affectedCells_ | std::views::reverse) {
        const BubbleCell& reached = fieldContainer_.getCellByPosition(position);
        if (reached.isFrozen() || !reached.ball()) continue;
        raise(reached.ball());
        if (hasClaimed(reached.ball())) pull(reached.ball());
    }
    if (const BallPtr& watermelon = epicentre_.ball()) {
        PivotPoint::setToPoint(*watermelon, {cell / 2, cell / 2});
        animationClock().tween(watermelon.get(), phaseSeconds).scale(watermelon->scaleX() * watermelonScale);
        raise(watermelon);
    }
    fieldContainer_.on(rt::DisplayObject::FRAME, this, &SuperWaterwelonAnimation::placePulled);
}

void SuperWaterwelonAnimation::turnWhirl() {
    whirl_ = fieldContainer_.add(rt::make<rt::Sprite>());
    whirl_->setTouchable(false);
    whirl_->setPosition(epicentre_.getCenterPoint().x, epicentre_.getCenterPoint().y);
    whirl_->setAlpha(0);
    if (const rt::TexturePtr wind = textureOf(Root3dAsset::ATLAS_SUPER_EFFECTS, "whirlwind"))
        whirl_->add(centredPicture(wind, {0, 0}, whirlSize / wind->width()));
    rt::Clock& clock = animationClock();
    clock.tween(whirl_.get(), 2 * phaseSeconds).rotation(std::numbers::pi);
    clock.tween(whirl_.get(), whirlAppears).alpha(1).onComplete(this, [this, &clock] {
        clock.tween(whirl_.get(), phaseSeconds, rt::Ease::InQuad).scale(whirlShrunk).onComplete(this, [this, &clock] {
            fieldContainer_.off(rt::DisplayObject::FRAME, this);
            clock.tween(whirl_.get(), phaseSeconds, rt::Ease::OutQuad).alpha(0).onComplete([whirl = whirl_.get()] {
                whirl->dispose();
            });
            completeAndLeave();
        });
    });
}

void SuperWaterwelonAnimation::pull(const BallPtr& piece) {
    PivotPoint::setToPoint(*piece, {cell / 2, cell / 2});
    Pulled& pulled = pulled_.emplace_back(piece, fieldContainer_.convert(piece->position(), *whirl_));
    const double distance = pulled.at.length();
    if (distance == 0) return;
    const rt::Point end = pulled.at * (pulledTo / distance);
    animationClock()
        .tween(this, phaseSeconds)
        .to(pulled.at.x, end.x)
        .to(pulled.at.y, end.y)
        .delay(std::sqrt(distance) * delayOfDistance);
}

void SuperWaterwelonAnimation::placePulled() {
    for (const Pulled& pulled : pulled_) {
        if (pulled.piece->disposed()) continue;
        const rt::Point place = whirl_->convert(pulled.at, fieldContainer_);
        pulled.piece->setPosition(place.x, place.y);
    }
}

// Shows a wave that spreads over the whole field. The wave's picture is small, but can be enlarged because it has no sharp edges.
void SuperWaterwelonAnimation::sendWave(rt::Point centre) {
    const rt::TexturePtr& ring = pictures.one("watermelon/wave");
    if (!ring) return;
    const auto wave = fieldContainer_.add(centredPicture(ring, centre, cell / ring->width()));
    rt::Clock& clock = animationClock();
    clock.tween(wave.get(), waveSeconds, rt::Ease::OutQuad).scale(waveSize / ring->width());
    clock.tween(wave.get(), waveSeconds / 2, rt::Ease::InQuad).delay(waveSeconds / 2).alpha(0).onComplete([wave = wave.get()] {
        wave->dispose();
    });
}

void SuperWaterwelonAnimation::burst(rt::Point centre) {
    const auto& frames = pictures.frames("T-Bomb/boom");
    if (frames.empty()) return;
    rt::Clock& clock = animationClock();
    const auto fadeAway = [&clock](rt::DisplayObject* picture, double seconds) {
        clock.tween(picture, seconds / 2).delay(seconds / 2).alpha(0).onComplete([picture] { picture->dispose(); });
    };
    const auto blast = playClip(fieldContainer_, frames, blastRate, centre);
    blast->setScale(blastSize / frames.front()->width());
    clock.tween(blast.get(), phaseSeconds, rt::Ease::OutQuad).rotation(blastTurn).scale(blast->scaleX() * blastGrown);

    rt::Random& chance = rt::visualRandom();
    for (int i = 0; i < splinterCount; ++i) {
        const double angle = 2 * std::numbers::pi * (i + chance.unit()) / splinterCount,
                     seconds = chance.between(0.6, phaseSeconds);
        const rt::Point to = centre + rt::Point{std::cos(angle), std::sin(angle)} * chance.between(2 * cell, 6 * cell);
        const auto splinter = centredPicture(pictures.one(splinters[std::size_t(i) % std::size(splinters)]), centre, 0.3);
        splinter->setRotation(angle);
        fieldContainer_.addChildOnTop(splinter);
        clock.tween(splinter.get(), seconds, rt::Ease::OutQuad).moveTo(to.x, to.y).scale(chance.between(0.7, 1.1));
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
    burst(centre);
    shakeGround(fieldContainer_.toGlobal(epicentre_.getZeroPoint()), shake);
    blastNeighboursFromEpicentre(centre, phaseSeconds, BLAST_COEF);
    rt::timers().after(phaseSeconds * 1000, this, [this] { completeAndLeave(); });
}

} // namespace hollyfen
