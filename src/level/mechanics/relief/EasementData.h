#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// When the level that a player has reached is eased for him. These settings belong to the player and outlast his levels. No
// answer of the server carries them, so in play the relief stays off.
struct EasementData {
    static constexpr int BOUGHT_LIVES = 1, BOUGHT_MOVES = 5, USED_BOOSTERS = 6;
    struct Condition {
        int id, value;
    };

    static inline bool enable = false;
    static inline bool change = false; // the relief is on already
    static inline std::vector<Condition> conditions;
    static inline std::vector<int> borders; // two scores, while it is enabled

    static void parse(const rt::Value& data); // what it leaves out stays as it was
    static void clean();
    static bool findCondition(int id);
    static int findValue(int id); // -1 without such a condition
};

} // namespace hollyfen
