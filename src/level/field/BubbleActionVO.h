#pragma once

#include "data/BallType.h"
#include "data/BubblePosition.h"
#include "data/CellType.h"

#include <memory>
#include <optional>
#include <vector>

namespace hollyfen {

class BaseBall;
using BallPtr = std::shared_ptr<BaseBall>;

enum class BubbleAction {
    ADD,          // a new piece drops into `to`
    MOVE,         // a piece goes from `from` to `to`
    COLLECT,      // the piece in `from` is collected
    UPGRADE_CELL, // the overlay in `from`, for example leaves or a cloud, takes one hit
    TRANSFORM,    // the piece or the overlay in `from` changes into another piece or overlay
    JUMP,         // a piece that has landed bounces
    CHECK,        // changes nothing; marks a cell in the ActionMatrix as taken, so that later matches skip this cell
};
const char* textOf(BubbleAction action); // "add", "move" ...

enum class BubbleActionReason { NONE, AFFECTED_BY_SUPERPOWER, FALLDOWN, MATCH };
const char* textOf(BubbleActionReason reason);

// Describes one change of the field. BubbleAnimator plays it later.
struct BubbleActionVO {
    explicit BubbleActionVO(BubbleAction actionType) : actionType(actionType) {}
    virtual ~BubbleActionVO() = default;
    std::string toString() const; // for the log

    const BubbleAction actionType;
    int delay = 0;      // only for COLLECT: milliseconds until the piece is collected
    BallPtr manualBall; // the piece that the action changes; null: the piece in `from`
    std::optional<BubblePosition> from, to;
    bool leavesField = false; // true if the piece is an ingredient that leaves the field
    double speedFactor = 1;   // speed of a MOVE or ADD: 2 is twice as fast as normal
    BubbleActionReason reason = BubbleActionReason::NONE;
    bool breakCell = false; // only for a TRANSFORM caused by a match: true if the neighbouring cells also take a hit
    int comboType = -1;     // shape of the match that causes the action, see BubbleCombinationPattern; -1: no match
};
using BubbleActionPtr = std::shared_ptr<BubbleActionVO>;
using BubbleActionsPack = std::vector<BubbleActionPtr>; // all actions of a pack start together

struct BubbleActionAddVO : BubbleActionVO {
    BubbleActionAddVO() : BubbleActionVO(BubbleAction::ADD) {}
};
struct BubbleActionMoveVO : BubbleActionVO {
    BubbleActionMoveVO() : BubbleActionVO(BubbleAction::MOVE) {}
};
struct BubbleActionJumpVO : BubbleActionVO {
    BubbleActionJumpVO() : BubbleActionVO(BubbleAction::JUMP) {}
};
struct BubbleActionCollectVO : BubbleActionVO {
    BubbleActionCollectVO() : BubbleActionVO(BubbleAction::COLLECT) {}
};
struct BubbleActionUpgradeCellVO : BubbleActionVO {
    BubbleActionUpgradeCellVO() : BubbleActionVO(BubbleAction::UPGRADE_CELL) {}
};
struct BubbleActionCheckVO : BubbleActionVO {
    BubbleActionCheckVO() : BubbleActionVO(BubbleAction::CHECK) {}
};
// Changes either the overlay or the piece of a cell: set only `overlay`, or set at least one of the other members. If no member
// is set, the action never reports its end, and the turn waits forever.
struct BubbleActionTransformVO : BubbleActionVO {
    BubbleActionTransformVO() : BubbleActionVO(BubbleAction::TRANSFORM) {}
    bool changesOverlay() const { return overlay != CellType::INHERIT; }
    bool changesPiece() const { return type != BallType::INHERIT || subtype != BallType::INHERIT; }
    bool damagesNeighbours() const { return breakCell && reason == BubbleActionReason::MATCH; }

    int type = BallType::INHERIT, subtype = BallType::INHERIT;
    int overlay = CellType::INHERIT;
    std::vector<BallPtr> transformParts; // the other pieces of the match, which fly into the new special piece
};

} // namespace hollyfen
