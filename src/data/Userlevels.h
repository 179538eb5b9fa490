#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// The levels the player has passed, with their best scores. The list is the very list of the save in memory.
class Userlevels {
public:
    // By level number, from the first look at the level file on. 1: the level holds a growing mushroom.
    static inline std::vector<int> mushrooms_level;

    static void setLevels(const rt::Value& list); // no copy
    static const rt::Value& list();
    static rt::Value getLevelById(int number); // {level_id, score, pack_data}; absent when it was not passed
    static rt::Value getLevelById(int number, const rt::Value& list);
    static int starsOn(int number); // of his best score there

    static void saveLevelRecord(int number, int score); // a won level
    static void saveLevelRecord(int number, int score, rt::Value list);
    static void savePackRecord(int number, const rt::Value& data);
    static void saveLevelStats(int number, const rt::Value& statistics); // adds up in the save
};

} // namespace hollyfen
