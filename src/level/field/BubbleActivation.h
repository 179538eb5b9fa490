#pragma once

#include "level/cells/BubbleCell.h"
#include "level/field/BubbleActionVO.h"
#include "level/field/CellGrid.h"

#include <array>

namespace hollyfen {

// The actions for the cells in one step of a turn, by [row][column]. A cell with an action is "claimed": other matches and
// special pieces skip this cell.
using ActionMatrix = std::array<std::array<BubbleActionPtr, FieldMeasures::FIELD_SIZE>, FieldMeasures::FIELD_SIZE>;

// Returns a placeholder action, which changes nothing on the field. In an ActionMatrix, the placeholder marks a cell as taken, so
// that other matches and special pieces skip this cell.
const BubbleActionPtr& claimedCellMark();

// Returns `action`. But if the cell contains a super watermelon, returns an action that turns it into a timer bomb.
BubbleActionPtr checkCreateTimerBomb(const BubbleActionPtr& action, const BubbleCell& cell);

// Activates the special piece, flask or box at `position`. Returns all actions of the chain reaction. `chainLevel`: 1 for the
// first piece of this chain reaction, higher for later pieces.
BubbleActionsPack activateSpecialItem(const CellGrid& cells, BubblePosition position, ActionMatrix& cellActions, int chainLevel);

} // namespace hollyfen
