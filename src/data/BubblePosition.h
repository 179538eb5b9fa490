#pragma once

#include "data/FieldMeasures.h"
#include "runtime/display/Geometry.h"

#include <cstdint>
#include <string>

namespace hollyfen {

// One cell of the field: column and row from the top left. Unsigned on purpose: a step off the left or top edge gives a huge
// number, and `isValid` stops it like one off the right or bottom.
struct BubblePosition {
    std::uint32_t x = 0, y = 0;

    void setTo(std::uint32_t column = 0, std::uint32_t row = 0) { x = column, y = row; }
    std::string toString() const { return "{x:" + std::to_string(x) + ",y:" + std::to_string(y) + "}"; }
    rt::Point toPoint() const { return {double(x), double(y)}; } // in cells
    bool isValid() const { return x < FieldMeasures::FIELD_SIZE && y < FieldMeasures::FIELD_SIZE; }
    bool operator==(const BubblePosition&) const = default;
};

} // namespace hollyfen
