#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// The player's best score in each level. The list of these scores is not a copy, but the list inside the player's save. So a
// change to the list also changes the save.
class Userlevels {
public:
    // Index: number of a level. Value: 1 if the level contains a mushroom that can still grow. The list is filled when the levels
    // are loaded.
    static inline std::vector<int> mushrooms_level;

    static void setLevels(const rt::Value& list); // stores `list` itself, not a copy
    static const rt::Value& list();
    // Returns the level's entry {level_id, score, pack_data}. Returns an absent value if the list contains no entry for the
    // level.
    static rt::Value getLevelById(int number);
    static rt::Value getLevelById(int number, const rt::Value& list);
    static int starsOfLevel(int number); // for the player's best score

    static void saveLevelRecord(int number, int score); // must be called when the player has won a level
    static void saveLevelRecord(int number, int score, rt::Value list);
    static void savePackRecord(int number, const rt::Value& data);
    static void saveLevelStats(int number, const rt::Value& statistics); // adds the values to the level's statistics in the save
};

} // namespace hollyfen
