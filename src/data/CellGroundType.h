#pragma once

namespace hollyfen {

// The ground of a cell: the codes of a level's `groundMap`.
struct CellGroundType {
    static constexpr int CLOSE = 0; // the field has no cell here
    static constexpr int OPEN = 1;
    static constexpr int RICH = 41; // pieces on this ground gain extra value

    // GLASS_stage_kind. Glass of kind 1 leaves open ground when it breaks, glass of kind 2 leaves rich ground. In its last stage,
    // glass breaks without another hit.
    static constexpr int GLASS_1_1 = 11, GLASS_2_1 = 21, GLASS_3_1 = 31, GLASS_4_1 = 51;
    static constexpr int GLASS_1_2 = 12, GLASS_2_2 = 22, GLASS_3_2 = 32, GLASS_4_2 = 52;
};

} // namespace hollyfen
