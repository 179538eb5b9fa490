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

// Everything that is wrong with a level file, found without playing it.
std::vector<Problem> checkLevels(const rt::Value& levels);

// Builds the field of every level from many seeds, as the game does. The runtime has to be started, without a picture.
std::vector<Problem> checkStarts(const rt::Value& levels);

} // namespace levelcheck
