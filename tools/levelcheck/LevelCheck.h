#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace levelcheck {

// A mistake in a level.
struct Problem {
    int level;
    std::string key; // the key in the level record whose value is wrong, such as "groundMap"
    std::string text;
};

// Returns all mistakes that can be found without starting the levels. `levels` does not need to contain all levels of the game.
std::vector<Problem> checkLevels(const rt::Value& levels);

// Starts each level with the random seeds 1 to `seeds`. If the level begins with a lesson (a tutorial), plays the lesson. Returns
// at most one mistake for each level. The runtime must have been started.
std::vector<Problem> checkLevelStarts(const rt::Value& levels, int seeds = 100);

} // namespace levelcheck
