#pragma once

namespace hollyfen {

class GameConstants {
public:
    static constexpr int UNLOCK_WHEEL_OF_FORTUNE_LEVEL = 10; // completing this level unlocks the wheel of fortune
    static constexpr int FIRST_LEVEL_WITH_QUESTS = 16;
    static constexpr int COUNT_COINS_FOR_FRIEND = 1;

    // For each kind of obstacle: the first level on which the boss can place it. The levels must be in ascending order.
    static constexpr int LEVEL_TO_HIT_STONE_RED = 30;
    static constexpr int LEVEL_TO_HIT_STONE_GREEN = 30;
    static constexpr int LEVEL_TO_HIT_LEAVES = 45;
    static constexpr int LEVEL_TO_HIT_SWAMP = 60;
    static constexpr int LEVEL_TO_HIT_WEB = 75;
    static constexpr int LEVEL_TO_HIT_CHERRYBOMB = 90;
    static constexpr int LEVEL_TO_HIT_CLOUD = 195;
};

} // namespace hollyfen
