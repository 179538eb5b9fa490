#pragma once

namespace hollyfen {

// What the mine field and its panel tell the screen. None of them carries anything.
struct SapperEvent {
    static constexpr const char* FIRST_EXPLOSION = "firstExplosion"; // a mine was touched, and a friend may still help
    static constexpr const char* EXPLOSION = "explosion";            // the last mine of a lost game has gone off
    static constexpr const char* UPDATE = "update";
    static constexpr const char* WIN = "win";
    static constexpr const char* UNLOCK_BUTTONS = "unlock_buttons";
    static constexpr const char* SHOW_HINT = "show_hint"; // it has been paid
    static constexpr const char* COLLECTED_ALL_STAR = "collectedAllStar";
};

// What a game's report counts.
struct MinerEngineStatsEvent {
    static constexpr const char* CLICKS = "clicks";
    static constexpr const char* REQUEST = "request";
    static constexpr const char* BOOSTER = "booster";
};

} // namespace hollyfen
