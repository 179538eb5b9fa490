#pragma once

namespace hollyfen {

// Pictures of pieces, by name or by the start of their frames' names.
struct BallTextureName {
    static constexpr const char* WORM_1 = "worm_1_idle";
    static constexpr const char* WORM_2 = "transform_1";
    static constexpr const char* WORM_3 = "transform_2";
    static constexpr const char* SAND_WORM_ATTACK = "sandwormAttack";
    static constexpr const char* SAND_WORM_RETREAT = "sandwormRetreat";
    static constexpr const char* CHERRY_BOMB = "CherryBomb_"; // and the vegetable
    static constexpr const char* FLASK_RED = "red/potion";
    static constexpr const char* FLASK_GREEN = "green/potion";
    static constexpr const char* BOX = "box_"; // and the crack state
};

} // namespace hollyfen
