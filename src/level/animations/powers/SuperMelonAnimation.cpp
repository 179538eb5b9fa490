#include "level/animations/powers/SuperMelonAnimation.h"

#include "assets/Root3dAsset.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/LevelPictures.h"
#include "level/animations/GroundShake.h"
#include "level/animations/PlayedClip.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr double secondsBetweenStrikes = 0.5;
constexpr double jumpSeconds = 0.2, jumpHeight = 30, jumpScale = 1.1;
// The factor by which the first strike enlarges the screen, and the increase of this factor with each further strike.
constexpr double firstShakeScale = 1.1, shakeScaleStep = 0.05;
constexpr double crackFadeSeconds = 0.5, dustRiseSeconds = 0.1, dustSettleSeconds = 0.5;
constexpr int millisecondsPerSecond = 1000;

} // namespace

void SuperMelonAnimation::defineVulnerableItems() {
    reservePiecesWhere([](const BaseBall& piece) { return piece.isPrimitive() || piece.isCherryBomb() || piece.isBug(); });
}

void SuperMelonAnimation::start() {
    sortCellsIntoRings();
    const auto picture = [this](const char* name) {
        auto hidden = makeCentredPicture(textureOf(Root3dAsset::ATLAS_SUPER_EFFECTS, name), epicentre_.getCenterPoint());
        hidden->setAlpha(0);
        return hidden;
    };
    crack_ = picture("crack");
    fieldContainer_.addAt(crack_, 0); // behind the pieces
    dust_ = fieldContainer_.add(picture("dust"));
    animationClock().everySeconds(
        secondsBetweenStrikes, this, [this] { strike(strikesDone_++); }, strikeCount);
}

void SuperMelonAnimation::sortCellsIntoRings() {
    const auto distance = [this](const BubblePosition& at) {
        return rt::Point{double(at.x) - epicentre_.x, double(at.y) - epicentre_.y}.length();
    };
    double farthest = 0;
    for (const BubblePosition& at : *affectedCells_) farthest = std::max(farthest, distance(at));
    for (const BubblePosition& at : *affectedCells_)
        rings_[std::size_t((strikeCount - 1) * distance(at) / farthest)].push_back(at);
}

void SuperMelonAnimation::strike(int number) {
    if (number == 0) SoundManager::addPostSound(MSound::USE_SUPER_MELON);
    const bool anyJumps = throwPiecesUp(number);
    shakeGround(fieldContainer_.toGlobal(epicentre_.getCenterPoint()), firstShakeScale + shakeScaleStep * number);
    crackGround(number);
    if (number < strikeCount - 1) return;
    rt::timers().afterMilliseconds((anyJumps ? jumpSeconds * millisecondsPerSecond : 0) + 1, this, [this] { sendComplete(); });
    rt::timers().afterMilliseconds(millisecondsPerSecond, this, [this] {
        crack_->dispose();
        dust_->dispose();
        stopAndRelease();
    });
}

// Throws all pieces within reach of the strike into the air. After the last strike, the pieces stay in the air until they are
// collected.
bool SuperMelonAnimation::throwPiecesUp(int number) {
    bool any = false;
    for (int ring = 0; ring <= number; ++ring) {
        for (const BubblePosition& at : rings_[std::size_t(ring)]) {
            const BubbleCell& cell = fieldContainer_.getCellByPosition(at);
            const BallPtr& piece = cell.ball();
            if (!piece || cell.isFrozen() || !hasReserved(piece)) continue;
            piece->addContusion();
            rt::Tween& jump = animationClock().tween(piece.get(), jumpSeconds, rt::Ease::OutQuad);
            jump.moveYTo(piece->y() - jumpHeight).scaleTo(piece->scaleX() * jumpScale);
            if (number < strikeCount - 1) jump.repeat(2).alternateDirection();
            any = true;
        }
    }
    return any;
}

void SuperMelonAnimation::crackGround(int number) {
    rt::Clock& clock = animationClock();
    clock.removeTweens(crack_.get());
    crack_->setAlpha(1);
    clock.tween(crack_.get(), crackFadeSeconds).alphaTo(0);
    clock.removeTweens(dust_.get());
    dust_->setScale(1);
    clock.tween(dust_.get(), dustRiseSeconds, rt::Ease::OutQuad).alphaTo(1).onComplete([&clock, dust = dust_.get(), number] {
        clock.tween(dust, dustSettleSeconds).alphaTo(0).scaleTo(2 + number);
    });
}

} // namespace hollyfen
