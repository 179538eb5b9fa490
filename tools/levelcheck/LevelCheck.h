#pragma once

#include "data/Value.h"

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

} // namespace levelcheck
