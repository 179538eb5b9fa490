#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// The levels that the player has passed, with their best scores. The list is shared with the save in memory.
class Userlevels {
public:
    // By level number: 1 if the level contains a growing mushroom. Filled when the level file is first read.
    static inline std::vector<int> mushrooms_level;

    static void setLevels(const rt::Value& list); // keeps a reference to `list`, no copy
    static const rt::Value& list();
    static rt::Value getLevelById(int number); // {level_id, score, pack_data}; absent if the level was not passed
    static rt::Value getLevelById(int number, const rt::Value& list);
    static int starsOn(int number); // stars for the best score on the level

    static void saveLevelRecord(int number, int score); // called after a won level
    static void saveLevelRecord(int number, int score, rt::Value list);
    static void savePackRecord(int number, const rt::Value& data);
    static void saveLevelStats(int number, const rt::Value& statistics); // adds the numbers to the totals in the save
};

} // namespace hollyfen
