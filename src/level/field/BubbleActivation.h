#pragma once

#include "level/cells/BubbleCell.h"
#include "level/field/BubbleActionVO.h"
#include "level/field/CellGrid.h"

#include <array>

namespace hollyfen {

// What happens to each cell in one step of a turn, by [row][column]. A cell with an action is claimed: nothing else of the step
// touches it.
using ActionMatrix = std::array<std::array<BubbleActionPtr, FieldMeasures::FIELD_SIZE>, FieldMeasures::FIELD_SIZE>;

const BubbleActionPtr& claimed(); // for cells without an action of their own; never played

// A super watermelon does not go: it becomes a timer bomb.
BubbleActionPtr checkCreateTimerBomb(const BubbleActionPtr& action, const BubbleCell& cell);

// Lets the special piece at `position` fire, and those that it reaches. `chainLevel`: 1 for the first, one more for each that
// follows.
BubbleActionsPack activateSpecialItem(const CellGrid& cells, BubblePosition position, ActionMatrix& matrix, int chainLevel);

} // namespace hollyfen
