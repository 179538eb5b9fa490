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
    UPGRADE_CELL, // the overlay of `from` takes one hit
    TRANSFORM,    // the piece in `from` or the overlay of `from` changes into another one
    JUMP,         // a piece that has landed bounces
    CHECK,        // only marks a cell as claimed, see ActionMatrix; never played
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
    int timeout = 0;    // milliseconds to wait before a COLLECT starts
    BallPtr manualBall; // the piece that changes; null: the piece in `from`
    std::optional<BubblePosition> from, to;
    bool falldown = false;  // true if an ingredient leaves the field
    double speedFactor = 1; // the duration of a MOVE or ADD is divided by this
    BubbleActionReason reason = BubbleActionReason::NONE;
    bool breakCell = false; // true if a TRANSFORM of a match also hits the cells beside it; a COLLECT always does
    int comboType = -1;     // the BubbleCombinationPattern shape of the match; -1: no match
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
// Set at least one of the members below. Otherwise the action never reports its end, and the turn waits for it forever.
struct BubbleActionTransformVO : BubbleActionVO {
    BubbleActionTransformVO() : BubbleActionVO(BubbleAction::TRANSFORM) {}
    int type = BallType::INHERIT, subtype = BallType::INHERIT;
    int celltype = CellType::INHERIT;
    std::vector<BallPtr> transformParts; // the other pieces of the match; they fly into the new special piece
};

} // namespace hollyfen
