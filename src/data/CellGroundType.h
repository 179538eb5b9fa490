#pragma once

namespace hollyfen {

// What a cell stands on: the codes of a level's `groundMap`.
struct CellGroundType {
    static constexpr int CLOSE = 0; // no cell
    static constexpr int OPEN = 1;
    static constexpr int RICH = 41; // pieces on it gain extra value

    // GLASS_stage_kind. Kind 1 leaves open ground when it breaks, kind 2 rich ground. The last stage breaks by itself.
    static constexpr int GLASS_1_1 = 11, GLASS_2_1 = 21, GLASS_3_1 = 31, GLASS_4_1 = 51;
    static constexpr int GLASS_1_2 = 12, GLASS_2_2 = 22, GLASS_3_2 = 32, GLASS_4_2 = 52;
};

} // namespace hollyfen
