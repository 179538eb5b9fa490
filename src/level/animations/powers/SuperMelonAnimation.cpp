#include "level/animations/powers/SuperMelonAnimation.h"

#include "assets/Root3dAsset.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/AtlasTextures.h"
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
constexpr double minShakeScale = 1.1, shakeScaleStep = 0.05;
constexpr double crackFadeSeconds = 0.5, dustAppearSeconds = 0.1, dustFadeSeconds = 0.5;
constexpr int minDustScale = 2;                   // increases by 1 with each further strike
constexpr int millisecondsAfterLastStrike = 1000; // in this time, the crack and the dust fade

} // namespace

void SuperMelonAnimation::defineVulnerableItems() {
    reservePiecesWhere([](const BaseBall& piece) { return piece.isPrimitive() || piece.isCherryBomb() || piece.isBug(); });
}

// Called when a super melon takes effect. It causes an earthquake with four strikes. Each strike reaches farther than the one
// before.
void SuperMelonAnimation::start() {
    sortCellsIntoRings(); // the cells that each strike reaches

    // Create the pictures of a crack in the ground and of dust. They are invisible until the first strike.
    const auto makeHiddenPicture = [this](const char* name) {
        auto picture = makeCentredPicture(textureOf(Root3dAsset::ATLAS_SUPER_EFFECTS, name), epicentre_.getCenterPoint());
        picture->setAlpha(0);
        return picture;
    };
    crack_ = makeHiddenPicture("crack");
    fieldContainer_.addAt(crack_, 0); // behind the pieces
    dust_ = fieldContainer_.add(makeHiddenPicture("dust"));

    // Let the earthquake strike every half second.
    const auto strikeOnce = [this] {
        strike(strikesDone_);
        ++strikesDone_;
    };
    animationClock().everySeconds(secondsBetweenStrikes, this, strikeOnce, strikeCount);
}

// A super melon causes an earthquake with several strikes. Divides the affected cells into rings around the melon. Each strike
// reaches one more ring.
void SuperMelonAnimation::sortCellsIntoRings() {
    const auto distance = [this](const BubblePosition& at) {
        return rt::Point{double(at.x) - epicentre_.x, double(at.y) - epicentre_.y}.length();
    };

    // Find the distance of the farthest cell. It is at least 1, because the melon's own cell is not one of the affected cells.
    double farthest = 0;
    for (const BubblePosition& at : *affectedCells_) farthest = std::max(farthest, distance(at));

    // Put each cell into its ring. The inner rings (0, 1 and 2) are equally wide. The farthest cells form the outer ring (3),
    // which only the last strike reaches.
    constexpr int innerRings = strikeCount - 1;
    for (const BubblePosition& at : *affectedCells_) {
        const double ring = innerRings * distance(at) / farthest; // for example, 1.5 if the cell is half as far as the farthest
        cellsByRing_[std::size_t(ring)].push_back(at);            // rounds down
    }
}

// Called for each strike of the earthquake that a super melon causes. `number`: 0 for the first strike.
//
// Each strike throws pieces into the air. After the last strike, the pieces stay there, and the player gets them.
void SuperMelonAnimation::strike(int number) {
    const bool isFirst = number == 0, isLast = number == strikeCount - 1;
    if (isFirst) SoundManager::addPostSound(MSound::USE_SUPER_MELON);

    // Throw the pieces into the air, shake the screen and let the ground crack. Each strike is stronger than the one before.
    const bool anyPieceJumps = throwPiecesUp(number);
    shakeGround(fieldContainer_.toGlobal(epicentre_.getCenterPoint()), minShakeScale + shakeScaleStep * number);
    crackGround(number);

    if (!isLast) return;

    // Wait until the pieces are at their highest point. Then reportCompletion() lets the turn continue, which collects the
    // pieces. One more millisecond makes sure that the pieces have really arrived there.
    const double riseMilliseconds = anyPieceJumps ? jumpSeconds * 1000 : 0;
    rt::timers().afterMilliseconds(riseMilliseconds + 1, this, [this] { reportCompletion(); });

    // The turn does not wait for the crack and the dust, which fade more slowly. When they have disappeared, this animation ends.
    rt::timers().afterMilliseconds(millisecondsAfterLastStrike, this, [this] {
        crack_->dispose();
        dust_->dispose();
        shutDown();
    });
}

// Called for each strike of the earthquake that a super melon causes. Throws all pieces within reach into the air. Returns true
// if there are any.
bool SuperMelonAnimation::throwPiecesUp(int strikeNumber) {
    const bool isLastStrike = strikeNumber == strikeCount - 1;
    bool anyPieceJumps = false;

    // The first strike (number 0) only reaches the nearest ring of cells. Each further strike reaches one more ring.
    for (int ring = 0; ring <= strikeNumber; ++ring) {
        for (const BubblePosition& at : cellsByRing_[std::size_t(ring)]) {
            const BubbleCell& cell = fieldContainer_.getCellByPosition(at);
            const BallPtr& piece = cell.ball();
            if (!piece || cell.isFrozen() || !mayMove(piece)) continue; // the piece cannot jump
            piece->addContusion();                                      // stars circle around the dizzy vegetable

            // Let the piece jump up and fall back. After the last strike, it stays in the air until it is collected.
            rt::Tween& jump = animationClock().tween(piece.get(), jumpSeconds, rt::Ease::OutQuad);
            jump.moveYTo(piece->y() - jumpHeight).scaleTo(piece->scaleX() * jumpScale);
            if (!isLastStrike) jump.repeat(2).alternateDirection(); // 2: up and down again
            anyPieceJumps = true;
        }
    }
    return anyPieceJumps;
}

// Called for each strike of the earthquake that a super melon causes. Shows a crack in the ground behind the pieces, and dust in
// front of them.
void SuperMelonAnimation::crackGround(int strikeNumber) {
    rt::Clock& clock = animationClock();

    // Show the crack at once, and let it fade.
    clock.removeTweens(crack_.get()); // the crack of the previous strike may still be fading
    crack_->setAlpha(1);
    clock.tween(crack_.get(), crackFadeSeconds).alphaTo(0);

    // Let the dust appear quickly. Then it spreads and fades. Each strike raises a larger cloud of dust.
    clock.removeTweens(dust_.get());
    dust_->setScale(1);
    const int dustScale = minDustScale + strikeNumber;
    clock.tween(dust_.get(), dustAppearSeconds, rt::Ease::OutQuad).alphaTo(1).onComplete([&clock, dust = dust_.get(), dustScale] {
        clock.tween(dust, dustFadeSeconds).alphaTo(0).scaleTo(dustScale);
    });
}

} // namespace hollyfen
