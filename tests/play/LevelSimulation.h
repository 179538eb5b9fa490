#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// One level, played from start to end by a simulated player without boosters and lessons. Start rt::app() first.
struct LevelSimulation {
    static constexpr double THINKING_SECONDS = 2; // how long the player thinks before each move, if the level has a time limit

    enum class Player { Skilled, Random }; // Skilled makes good moves, Random makes random moves
    struct Rules {
        Player player = Player::Skilled;
        bool stopsWhenTargetsMet = false; // true for callers that do not need the final score
    };

    static LevelSimulation play(const rt::Value& record, int seed, Rules rules);

    bool hangs = false; // true if the field stayed locked for too long, or if there was no possible move
    bool won = false;
    int neededLimit = 0; // number of moves until all targets were met; if the level has a time limit: number of seconds
    int score = 0;
    double seconds = 0;       // duration of the whole level, in game time
    double finaleSeconds = 0; // seconds from the last move to the end of the level, in game time
};

} // namespace hollyfen
