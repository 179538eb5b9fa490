#pragma once

namespace hollyfen {

struct FieldMeasures {
    static constexpr int FIELD_SIZE = 8; // number of cells in each row and each column
    static constexpr int CELL_SIZE = 71; // width and height of a cell in the coordinates of the field
};

} // namespace hollyfen
