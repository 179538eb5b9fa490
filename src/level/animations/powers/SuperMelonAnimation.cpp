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
constexpr int firstDustScale = 2;                 // increases by 1 with each further strike
constexpr int millisecondsAfterLastStrike = 1000; // in this time, the crack and the dust fade

} // namespace

void SuperMelonAnimation::defineVulnerableItems() {
    reservePiecesWhere([](const BaseBall& piece) { return piece.isPrimitive() || piece.isCherryBomb() || piece.isBug(); });
}

void SuperMelonAnimation::start() {
    sortCellsIntoRings();
    const auto makeHiddenPicture = [this](const char* name) {
        auto picture = makeCentredPicture(textureOf(Root3dAsset::ATLAS_SUPER_EFFECTS, name), epicentre_.getCenterPoint());
        picture->setAlpha(0);
        return picture;
    };
    crack_ = makeHiddenPicture("crack");
    fieldContainer_.addAt(crack_, 0); // behind the pieces
    dust_ = fieldContainer_.add(makeHiddenPicture("dust"));
    const auto strikeOnce = [this] {
        strike(strikesDone_);
        ++strikesDone_;
    };
    animationClock().everySeconds(secondsBetweenStrikes, this, strikeOnce, strikeCount);
}

// Divides the affected cells into rings around the melon. Each strike of the earthquake reaches one more ring.
void SuperMelonAnimation::sortCellsIntoRings() {
    const auto distance = [this](const BubblePosition& at) {
        return rt::Point{double(at.x) - epicentre_.x, double(at.y) - epicentre_.y}.length();
    };
    double farthest = 0; // becomes at least 1, because the melon's own cell is not one of the affected cells
    for (const BubblePosition& at : *affectedCells_) farthest = std::max(farthest, distance(at));
    for (const BubblePosition& at : *affectedCells_) {
        const double ring = (strikeCount - 1) * distance(at) / farthest; // 0 to strikeCount - 1
        rings_[std::size_t(ring)].push_back(at);
    }
}

// `number`: 0 for the first strike.
void SuperMelonAnimation::strike(int number) {
    const bool isFirst = number == 0, isLast = number == strikeCount - 1;
    if (isFirst) SoundManager::addPostSound(MSound::USE_SUPER_MELON);
    const bool anyPieceJumps = throwPiecesUp(number);
    shakeGround(fieldContainer_.toGlobal(epicentre_.getCenterPoint()), firstShakeScale + shakeScaleStep * number);
    crackGround(number);
    if (!isLast) return;
    // When the pieces have risen into the air, the turn continues and collects them.
    const double riseMilliseconds = anyPieceJumps ? jumpSeconds * 1000 : 0;
    rt::timers().afterMilliseconds(riseMilliseconds + 1, this, [this] { sendComplete(); });
    // When the crack and the dust have faded, this animation ends.
    rt::timers().afterMilliseconds(millisecondsAfterLastStrike, this, [this] {
        crack_->dispose();
        dust_->dispose();
        stopAndRelease();
    });
}

// Throws all pieces within reach of the strike into the air. After the last strike, the pieces stay in the air until they are
// collected.
bool SuperMelonAnimation::throwPiecesUp(int strikeNumber) {
    const bool isLastStrike = strikeNumber == strikeCount - 1;
    bool anyPieceJumps = false;
    for (int ring = 0; ring <= strikeNumber; ++ring) {
        for (const BubblePosition& at : rings_[std::size_t(ring)]) {
            const BubbleCell& cell = fieldContainer_.getCellByPosition(at);
            const BallPtr& piece = cell.ball();
            if (!piece || cell.isFrozen() || !mayMove(piece)) continue;
            piece->addContusion(); // stars circle around the dizzy vegetable
            rt::Tween& jump = animationClock().tween(piece.get(), jumpSeconds, rt::Ease::OutQuad);
            jump.moveYTo(piece->y() - jumpHeight).scaleTo(piece->scaleX() * jumpScale);
            if (!isLastStrike) jump.repeat(2).alternateDirection(); // 2: up and down again
            anyPieceJumps = true;
        }
    }
    return anyPieceJumps;
}

// Lets a crack appear behind the pieces, and dust in front of them. Each strike raises a larger cloud of dust.
void SuperMelonAnimation::crackGround(int strikeNumber) {
    rt::Clock& clock = animationClock();
    clock.removeTweens(crack_.get());
    crack_->setAlpha(1);
    clock.tween(crack_.get(), crackFadeSeconds).alphaTo(0);
    clock.removeTweens(dust_.get());
    dust_->setScale(1);
    const int dustScale = firstDustScale + strikeNumber;
    clock.tween(dust_.get(), dustRiseSeconds, rt::Ease::OutQuad).alphaTo(1).onComplete([&clock, dust = dust_.get(), dustScale] {
        clock.tween(dust, dustSettleSeconds).alphaTo(0).scaleTo(dustScale);
    });
}

} // namespace hollyfen
