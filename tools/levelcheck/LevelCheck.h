#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace levelcheck {

struct Problem {
    int level;
    std::string key; // the key of the level record that has the problem
    std::string text;
};

// Returns all mistakes that can be found without starting the levels. `levels` can be a part of the game's levels.
std::vector<Problem> checkLevels(const rt::Value& levels);

// Starts every level with many random seeds and plays its lesson. The runtime must be started before.
std::vector<Problem> checkStarts(const rt::Value& levels, int seeds = 100);

} // namespace levelcheck
