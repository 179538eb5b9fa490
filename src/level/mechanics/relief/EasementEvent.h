#pragma once

namespace hollyfen {

// Events that EasementManager receives. At present, the game sends only CHANGE_GENERATION.
struct EasementEvent {
    static constexpr const char* CHANGE_GENERATION = "change_generation"; // few moves are left; data: the player's score
    static constexpr const char* BUY_LIFES = "buy_lifes";
    static constexpr const char* BUY_MOVE = "buy_move";       // the player has bought moves or time; data: the player's score
    static constexpr const char* USE_BOOSTER = "use_booster"; // data: number of boosters that the player has used
};

} // namespace hollyfen
