#pragma once

namespace hollyfen {

// The ground of a cell. A level's `groundMap` contains these codes.
struct CellGroundType {
    static constexpr int CLOSE = 0; // the field has no cell in this place
    static constexpr int OPEN = 1;
    static constexpr int RICH = 41; // rich soil: raises the value of the pieces on it

    // GLASS_<stage>_<ground>. Each match on the glass raises the stage by 1. A match on glass of stage 4 breaks the glass. Ground
    // under the glass: 1 for OPEN, 2 for RICH.
    static constexpr int GLASS_1_1 = 11, GLASS_2_1 = 21, GLASS_3_1 = 31, GLASS_4_1 = 51;
    static constexpr int GLASS_1_2 = 12, GLASS_2_2 = 22, GLASS_3_2 = 32, GLASS_4_2 = 52;
};

} // namespace hollyfen
