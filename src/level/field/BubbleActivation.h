#pragma once

#include "level/cells/BubbleCell.h"
#include "level/field/BubbleActionVO.h"
#include "level/field/CellGrid.h"

#include <array>

namespace hollyfen {

// The actions of one step, by [row][column]. Matches and special pieces skip cells that have an action.
using ActionMatrix = std::array<std::array<BubbleActionPtr, FieldMeasures::FIELD_SIZE>, FieldMeasures::FIELD_SIZE>;

const BubbleActionPtr& claimed(); // an action that is never played; it only reserves a cell

// Returns `action`, or for a super watermelon its transformation into a timer bomb.
BubbleActionPtr checkCreateTimerBomb(const BubbleActionPtr& action, const BubbleCell& cell);

// Activates the piece at `position` and returns all actions of the chain reaction. `chainLevel`: 1 for the first piece.
BubbleActionsPack activateSpecialItem(const CellGrid& cells, BubblePosition position, ActionMatrix& matrix, int chainLevel);

} // namespace hollyfen
