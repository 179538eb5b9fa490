#pragma once

namespace hollyfen {

struct FieldMeasures {
    static constexpr int FIELD_SIZE = 8; // cells on each side
    static constexpr int CELL_SIZE = 71; // field pixels
};

} // namespace hollyfen
