#pragma once

#include "level/cells/BubbleCell.h"
#include "level/field/BubbleActionVO.h"
#include "level/field/CellGrid.h"

#include <array>

namespace hollyfen {

// The action for each cell in one step of a turn, by [row][column]. A cell that has an action is "claimed": other matches and
// powers skip this cell in the same step. Only the powers of flasks and boxes still affect a claimed cell.
using ActionMatrix = std::array<std::array<BubbleActionPtr, FieldMeasures::FIELD_SIZE>, FieldMeasures::FIELD_SIZE>;

const BubbleActionPtr& claimed(); // an action that only marks a cell as claimed; the action is never played

// If the cell contains a super watermelon, returns an action that turns it into a timer bomb, because a super watermelon is not
// collected like other pieces. For any other piece, returns `action`.
BubbleActionPtr checkCreateTimerBomb(const BubbleActionPtr& action, const BubbleCell& cell);

// Fires the special piece at `position`. Each special piece that is hit fires too, as a chain reaction. Returns the actions for
// all cells that are affected. `chainLevel` is 1 for the first piece and increases by 1 with each link of the chain.
BubbleActionsPack activateSpecialItem(const CellGrid& cells, BubblePosition position, ActionMatrix& matrix, int chainLevel);

} // namespace hollyfen
