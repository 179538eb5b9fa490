#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace levelcheck {

struct Problem {
    int level;
    std::string key; // of the level record
    std::string text;
};

// Everything that is wrong with these levels, which may be any of the game's, found without playing it.
std::vector<Problem> checkLevels(const rt::Value& levels);

// Builds the field of every level from many seeds, as the game does, and follows its lesson. The runtime has to be started.
std::vector<Problem> checkStarts(const rt::Value& levels, int seeds = 100);

} // namespace levelcheck
