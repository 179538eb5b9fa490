#pragma once

#include "data/FieldMeasures.h"

#include <array>

namespace hollyfen {

class BubbleCell;

// The cells of a field by [row][column]. The field owns them; a copy of the grid points to the same cells.
using CellGrid = std::array<std::array<BubbleCell*, FieldMeasures::FIELD_SIZE>, FieldMeasures::FIELD_SIZE>;

} // namespace hollyfen
