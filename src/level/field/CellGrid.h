#pragma once

#include "data/FieldMeasures.h"

#include <array>

namespace hollyfen {

class BubbleCell;

// Pointers to the field's cells, by [row][column]. A copy points to the same cells.
using CellGrid = std::array<std::array<BubbleCell*, FieldMeasures::FIELD_SIZE>, FieldMeasures::FIELD_SIZE>;

} // namespace hollyfen
