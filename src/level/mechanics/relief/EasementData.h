#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// Settings that decide when the player's current level is made easier. They belong to the player and are kept between levels. The
// server does not send them at present, so levels are never made easier.
struct EasementData {
    static constexpr int BOUGHT_LIVES = 1, BOUGHT_MOVES = 5, USED_BOOSTERS = 6;
    struct Condition {
        int id, value;
    };

    static inline bool enable = false;
    static inline bool change = false; // true: the level is already easier
    static inline std::vector<Condition> conditions;
    static inline std::vector<int> borders; // the scores that separate EasementManager's phases; two if `enable` is true

    static void parse(const rt::Value& data); // settings that are missing in `data` keep their values
    static void clean();
    static bool findCondition(int id);
    static int findValue(int id); // -1: no such condition
};

} // namespace hollyfen
