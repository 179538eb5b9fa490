#pragma once

namespace hollyfen {

// Events that are sent on EasementManager::instanse().
struct EasementEvent {
    static constexpr const char* CHANGE_GENERATION = "change_generation"; // data: the level's score
    static constexpr const char* BUY_LIFES = "buy_lifes";
    static constexpr const char* BUY_MOVE = "buy_move";       // also for bought time; data: the level's score
    static constexpr const char* USE_BOOSTER = "use_booster"; // data: number of boosters used
};

} // namespace hollyfen
