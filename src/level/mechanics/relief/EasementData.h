#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// The player's settings for easier levels: they decide when the level that the player has reached becomes easier. The game does
// not load these settings at present, because nothing calls parse(). So `enable` stays false, and no level becomes easier.
struct EasementData {
    static constexpr int BOUGHT_LIVES = 1, BOUGHT_MOVES = 5, USED_BOOSTERS = 6;
    struct Condition {
        int id, value;
    };

    static inline bool enable = false;
    static inline bool change = false; // true if the server has already made the level easier
    static inline std::vector<Condition> conditions;
    static inline std::vector<int> borders; // the scores that separate EasementManager's phases; at least two if `enable` is true

    static void parse(const rt::Value& data); // settings that are missing in `data` keep their values
    static void clean();
    static bool findCondition(int id);
    static int findValue(int id); // value of the condition with this id; -1: there is none
};

} // namespace hollyfen
