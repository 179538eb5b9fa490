#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// One level from its start to its end on stepped time, without a screen, boosters or a lesson. The runtime has to be started.
struct WholeGame {
    static constexpr double THINKING_SECONDS = 2; // before each move of a timed level

    enum class Player { Simple, Random };
    struct Rules {
        Player player = Player::Simple;
        bool stopsWhenMet = false; // what follows the last target only adds to the score
    };

    static WholeGame play(const rt::Value& record, int seed, Rules rules);

    bool hangs = false; // the field stayed locked for longer than a turn may take, or was open without a move
    bool won = false;
    int needed = 0; // moves or seconds until the last target was met
    int score = 0;
    double seconds = 0; // of the game's time
    double finale = 0;  // those after the last move
};

} // namespace hollyfen
