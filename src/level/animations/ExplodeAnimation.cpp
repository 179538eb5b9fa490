#include "level/animations/ExplodeAnimation.h"

#include "base/PivotPoint.h"
#include "level/BubbleMain.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"

#include <ranges>

namespace hollyfen {

namespace {

constexpr double cell = BaseBall::SIZE;
constexpr double farBlast = 5 * cell, nearBlast = 2 * cell;
constexpr double farShare = 0.3;
// When a super watermelon explodes, a piece flies farther if it is closer to the centre. The direct neighbours would fly too far.
// So throwOf() calculates as if they were 81 pixels away from the centre, not 71.
constexpr double neighbourDistance = 81;

constexpr double popShare = 0.1, popScale = 1.2;

// Returns the factor by which the blast increases the distance between a piece and the centre.
double throwOf(double distance, bool isFar) {
    if (!isFar) return nearBlast / distance;
    if (distance == cell) distance = neighbourDistance;
    return farShare * farBlast * farBlast / (distance * distance);
}

} // namespace

void ExplodeAnimation::defineVulnerableItems() {
    claimWhere([](const BaseBall& piece) { return piece.isPrimitive() || piece.isBug(); });
}

void ExplodeAnimation::blastNeighboursFromEpicentre(rt::Point centre, double seconds, std::string_view coefficient) {
    rt::Clock& clock = BubbleMain::levelClock();
    for (const BubblePosition& position : *affectedCells_ | std::views::reverse) {
        const BubbleCell& reached = fieldContainer_.getCellByPosition(position);
        const BallPtr& piece = reached.ball();
        if (reached.isFrozen() || !piece) continue;
        if (piece->parent()) piece->parent()->setIndexOf(*piece, piece->parent()->childCount() - 1);
        if (!hasClaimed(piece)) continue;
        PivotPoint::setToPoint(*piece, {cell / 2, cell / 2});
        const rt::Point way = piece->position() - centre;
        if (way.length() > 0) { // a piece exactly at the centre is not thrown, because it has no direction
            const rt::Point target = centre + way * throwOf(way.length(), coefficient != "default");
            clock.tween(piece.get(), seconds, rt::Ease::OutQuad).moveTo(target.x, target.y);
        }
        const double scale = piece->scaleX();
        clock.tween(piece.get(), seconds * popShare, rt::Ease::OutQuad)
            .scale(scale * popScale)
            .onComplete([&clock, piece = piece.get(), seconds, scale] {
                clock.tween(piece, seconds * (1 - popShare), rt::Ease::OutBounce).scale(scale);
            });
    }
}

} // namespace hollyfen
