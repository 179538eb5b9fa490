#pragma once

#include "data/FieldMeasures.h"
#include "runtime/display/Geometry.h"

#include <algorithm>
#include <string>

namespace hollyfen {

// The column and the row of a cell, counted from 0 at the upper left corner. The position can be outside the field.
struct BubblePosition {
    int x = 0, y = 0;

    void setTo(int column = 0, int row = 0) { x = column, y = row; }
    std::string toString() const { return "{x:" + std::to_string(x) + ",y:" + std::to_string(y) + "}"; }
    rt::Point toPoint() const { return {double(x), double(y)}; }
    bool isValid() const { return std::min(x, y) >= 0 && std::max(x, y) < FieldMeasures::FIELD_SIZE; }
    bool operator==(const BubblePosition&) const = default;
};

} // namespace hollyfen
