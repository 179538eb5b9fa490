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
    COLLECT,      // the cell `from` gives up its content
    UPGRADE_CELL, // the overlay of `from` goes one step on
    TRANSFORM,    // the piece in `from` changes, or the cell's overlay
    JUMP,         // the bounce of a piece that has landed
    CHECK,        // marks a cell as taken care of; never played
};
const char* textOf(BubbleAction action); // "add", "move" ...

enum class BubbleActionReason { NONE, AFFECTED_BY_SUPERPOWER, FALLDOWN, MATCH };
const char* textOf(BubbleActionReason reason);

// One change of the field, written down before it is played. See BubbleAnimator for what playing does.
struct BubbleActionVO {
    explicit BubbleActionVO(BubbleAction actionType) : actionType(actionType) {}
    virtual ~BubbleActionVO() = default;
    std::string toString() const; // for the log

    const BubbleAction actionType;
    int timeout = 0;    // milliseconds before a collect starts
    BallPtr manualBall; // when it is not the piece that stands in `from`
    std::optional<BubblePosition> from, to;
    bool falldown = false;  // an ingredient leaves the field
    double speedFactor = 1; // divides the time of a move
    BubbleActionReason reason = BubbleActionReason::NONE;
    bool breakCell = false; // a transform that hits the overlays around it, as collects of a match always do
    int comboType = -1;     // shape of the match behind it
};
using BubbleActionPtr = std::shared_ptr<BubbleActionVO>;
using BubbleActionsPack = std::vector<BubbleActionPtr>; // started together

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
// Must set a type, a subtype, an overlay or parts: only these report an end, and the turn waits for it.
struct BubbleActionTransformVO : BubbleActionVO {
    BubbleActionTransformVO() : BubbleActionVO(BubbleAction::TRANSFORM) {}
    int type = BallType::INHERIT, subtype = BallType::INHERIT;
    int celltype = CellType::INHERIT;
    std::vector<BallPtr> transformParts; // the other pieces of the match; they fly into the new special piece
};

} // namespace hollyfen
