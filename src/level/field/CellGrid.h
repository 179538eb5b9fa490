#pragma once

#include "data/FieldMeasures.h"

#include <array>

namespace hollyfen {

class BubbleCell;

// Pointers to the cells of a field, by [row][column]. The field owns the cells. A copy of the grid points to the same cells.
using CellGrid = std::array<std::array<BubbleCell*, FieldMeasures::FIELD_SIZE>, FieldMeasures::FIELD_SIZE>;

} // namespace hollyfen
