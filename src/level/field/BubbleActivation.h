#pragma once

#include "level/cells/BubbleCell.h"
#include "level/field/BubbleActionVO.h"
#include "level/field/CellGrid.h"

#include <array>

namespace hollyfen {

// The action for each cell in one step of a turn, by [row][column]. A cell that has an action is claimed: other matches and
// powers of the same step skip it. Only the powers of flasks and boxes still affect it.
using ActionMatrix = std::array<std::array<BubbleActionPtr, FieldMeasures::FIELD_SIZE>, FieldMeasures::FIELD_SIZE>;

const BubbleActionPtr& claimed(); // a placeholder that marks a cell as claimed; never played

// A super watermelon is not collected but becomes a timer bomb. Returns the action that creates the timer bomb. For any other
// piece, returns `action`.
BubbleActionPtr checkCreateTimerBomb(const BubbleActionPtr& action, const BubbleCell& cell);

// Fires the special piece at `position` and, as a chain reaction, every special piece that it hits. Returns the actions of all
// these pieces. `chainLevel` is 1 for the first piece and increases by 1 with each link of the chain.
BubbleActionsPack activateSpecialItem(const CellGrid& cells, BubblePosition position, ActionMatrix& matrix, int chainLevel);

} // namespace hollyfen
