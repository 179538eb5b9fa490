#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// Settings that decide when a level becomes easier. At present, nothing loads them with parse(), so `isEnabled` stays false.
struct EasementData {
    static constexpr int BOUGHT_LIVES = 1, BOUGHT_MOVES = 5, USED_BOOSTERS = 6;
    struct Condition {
        int id, value;
    };

    static inline bool isEnabled = false;
    static inline bool isAlreadyActive = false; // true if easier levels are already switched on for this player
    static inline std::vector<Condition> conditions;
    // The highest scores of the phases START and MIDDLE, see EasementManager. Contains at least two scores if `isEnabled` is
    // true.
    static inline std::vector<int> borders;

    static void parse(const rt::Value& data); // settings that are missing in `data` keep their values
    static void clean();
    static bool findCondition(int id);
    static int findValue(int id); // value of the condition with this id; -1: no condition has this id
};

} // namespace hollyfen
