#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Plays one level from start to end in stepped time, without the game screen, boosters or lessons. The runtime must be
// running.
struct WholeGame {
    static constexpr double THINKING_SECONDS = 2; // before each move of a timed level

    enum class Player { Simple, Random };
    struct Rules {
        Player player = Player::Simple;
        bool stopsWhenMet = false; // true: stop when all targets are met, because further moves only add to the score
    };

    static WholeGame play(const rt::Value& record, int seed, Rules rules);

    bool hangs = false; // the field stayed locked for too long, or was open without a possible move
    bool won = false;
    int needed = 0; // moves or seconds until the last target was met
    int score = 0;
    double seconds = 0; // game time
    double finale = 0;  // seconds of game time after the last move
};

} // namespace hollyfen
