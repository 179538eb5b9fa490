#pragma once

namespace hollyfen {

struct FieldMeasures {
    static constexpr int FIELD_SIZE = 8; // cells per row and per column
    static constexpr int CELL_SIZE = 71; // side of a cell in field coordinates
};

} // namespace hollyfen
