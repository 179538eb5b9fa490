#pragma once

#include "level/cells/BubbleCell.h"
#include "level/field/BubbleActionVO.h"
#include "level/field/CellGrid.h"

#include <array>

namespace hollyfen {

// The action for each cell in one step of a turn, by [row][column]. A cell that has an action is "claimed": other matches and
// special pieces skip this cell.
using ActionMatrix = std::array<std::array<BubbleActionPtr, FieldMeasures::FIELD_SIZE>, FieldMeasures::FIELD_SIZE>;

const BubbleActionPtr& claimed(); // an action that only marks a cell as claimed; the action is never played

// Returns `action`. But if the cell contains a super watermelon, returns an action that turns it into a timer bomb.
BubbleActionPtr checkCreateTimerBomb(const BubbleActionPtr& action, const BubbleCell& cell);

// Activates the special piece, flask or box at `position`, and its chain reaction. Returns the actions for the affected cells.
// `chainLevel`: 1 for the first piece, 2 for the pieces that it activates, and so on.
BubbleActionsPack activateSpecialItem(const CellGrid& cells, BubblePosition position, ActionMatrix& matrix, int chainLevel);

} // namespace hollyfen
