#include "level/animations/ExplodeAnimation.h"

#include "base/PivotPoint.h"
#include "level/BubbleMain.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"

#include <ranges>

namespace hollyfen {

namespace {

constexpr double cellSize = BaseBall::SIZE;
constexpr double farBlastRadius = 5 * cellSize, nearBlastRadius = 2 * cellSize;
constexpr double farBlastStrength = 0.3;
// When a super watermelon explodes, a piece flies farther if it is closer to the centre. The direct neighbours would fly too far.
// So pushFactorOfFarBlast() calculates as if they were 81 pixels away from the centre, not 71.
constexpr double minDistanceFromBlast = 81;

constexpr double popTimeShare = 0.1, popScale = 1.2;

// The following two functions return the factor by which a blast increases the distance between a piece and the centre.
double pushFactorOfNearBlast(double distance) { return nearBlastRadius / distance; }
double pushFactorOfFarBlast(double distance) {
    if (distance == cellSize) distance = minDistanceFromBlast;
    return farBlastStrength * farBlastRadius * farBlastRadius / (distance * distance);
}

// Enlarges the piece quickly, and then lets it shrink back. `seconds`: duration of both together.
void growForMoment(BaseBall& piece, double seconds) {
    rt::Clock& clock = BubbleMain::levelClock();
    const double scale = piece.scaleX();
    const auto shrinkBack = [&clock, &piece, seconds, scale] { // not called if the piece has been disposed
        clock.tween(&piece, seconds * (1 - popTimeShare), rt::Ease::OutBounce).scaleTo(scale);
    };
    clock.tween(&piece, seconds * popTimeShare, rt::Ease::OutQuad).scaleTo(scale * popScale).onComplete(shrinkBack);
}

} // namespace

void ExplodeAnimation::defineVulnerableItems() {
    reservePiecesWhere([](const BaseBall& piece) { return piece.isPrimitive() || piece.isBug(); });
}

// Called when a bomb or a super watermelon explodes. Throws the surrounding pieces away from the centre. `seconds`: duration of
// their flight. `range`: how far they fly.
void ExplodeAnimation::blastNeighboursFromEpicentre(rt::Point centre, double seconds, BlastRange range) {
    moveSurroundingPiecesToFront();
    for (const BallPtr& piece : movablePieces()) pushAway(*piece, centre, seconds, range);
}

std::vector<BallPtr> ExplodeAnimation::surroundingPieces() const {
    std::vector<BallPtr> pieces;
    for (const BubblePosition& position : *affectedCells_ | std::views::reverse) {
        const BubbleCell& cell = fieldContainer_.getCellByPosition(position);
        if (cell.ball() && !cell.isFrozen()) pieces.push_back(cell.ball());
    }
    return pieces;
}

std::vector<BallPtr> ExplodeAnimation::movablePieces() const {
    std::vector<BallPtr> pieces = surroundingPieces();
    std::erase_if(pieces, [this](const BallPtr& piece) { return !mayMove(piece); });
    return pieces;
}

void ExplodeAnimation::moveSurroundingPiecesToFront() {
    for (const BallPtr& piece : surroundingPieces()) moveToFront(piece); // the piece of the first cell ends up in front
}

void ExplodeAnimation::moveToFront(const BallPtr& piece) {
    if (piece && piece->parent()) piece->parent()->setIndexOf(*piece, piece->parent()->childCount() - 1);
}

// Lets a piece fly away from the centre of an explosion. `seconds`: duration of the flight. `range`: how far the piece flies.
void ExplodeAnimation::pushAway(BaseBall& piece, rt::Point centre, double seconds, BlastRange range) {
    PivotPoint::setToPoint(piece, {cellSize / 2, cellSize / 2}); // from now on, position() is the middle of the piece

    // Let the piece fly on a straight line away from the centre. With a factor of 2, for example, it ends twice as far away as
    // before.
    const rt::Point offset = piece.position() - centre;
    const double distance = offset.length();
    if (distance > 0) { // a piece exactly at the centre does not fly, because it has no direction
        const double factor = range == BlastRange::Far ? pushFactorOfFarBlast(distance) : pushFactorOfNearBlast(distance);
        const rt::Point target = centre + offset * factor;
        BubbleMain::levelClock().tween(&piece, seconds, rt::Ease::OutQuad).moveTo(target.x, target.y);
    }

    // At the beginning of the flight, the piece also grows for a moment.
    growForMoment(piece, seconds);
}

} // namespace hollyfen
