#pragma once

namespace hollyfen {

// Events that `MinerField` and `MinesweeperGamePanel` dispatch. `MinesweeperScreen` handles them. The events have no data.
struct SapperEvent {
    // The player has touched a mine, but can still ask a friend for help.
    static constexpr const char* FIRST_EXPLOSION = "firstExplosion";
    static constexpr const char* EXPLOSION = "explosion"; // the game is lost, and all mines have exploded
    static constexpr const char* UPDATE = "update";       // the score or the number of mines left may have changed
    static constexpr const char* WIN = "win";
    static constexpr const char* UNLOCK_BUTTONS = "unlock_buttons";
    static constexpr const char* SHOW_HINT = "show_hint";                 // the player has paid for a hint
    static constexpr const char* COLLECTED_ALL_STAR = "collectedAllStar"; // the last flying star has reached the bucket
};

// Names of the counters in the report that the server receives after each game.
struct MinerEngineStatsEvent {
    static constexpr const char* CLICKS = "clicks";
    static constexpr const char* REQUEST = "request";
    static constexpr const char* BOOSTER = "booster";
};

} // namespace hollyfen
