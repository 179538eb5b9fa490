#pragma once

namespace hollyfen {

// Texture names of pieces. If a piece is animated, the names of all its frames begin with its texture name.
struct BallTextureName {
    static constexpr const char* WORM_1 = "worm_1_idle";
    static constexpr const char* WORM_2 = "transform_1";
    static constexpr const char* WORM_3 = "transform_2";
    static constexpr const char* SAND_WORM_ATTACK = "sandwormAttack";
    static constexpr const char* SAND_WORM_RETREAT = "sandwormRetreat";
    static constexpr const char* CHERRY_BOMB = "CherryBomb_"; // the full name ends with the type of the vegetable
    static constexpr const char* FLASK_RED = "red/potion";
    static constexpr const char* FLASK_GREEN = "green/potion";
    static constexpr const char* BOX = "box_"; // the full name ends with the state of the box
};

} // namespace hollyfen
