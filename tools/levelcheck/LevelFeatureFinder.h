#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace levelcheck {

// A kind of piece, obstacle, target or other thing in levels. Variants, such as boxes of different colours, are one kind.
struct LevelFeature {
    static constexpr std::size_t MIN_LEVELS = 3; // each kind should occur in at least this number of levels

    std::string name;
    std::vector<int> levels; // numbers of the levels that contain this kind
};

// Finds out which of the `levels` contain which kinds of pieces, obstacles, targets and other things. The result also contains
// the kinds that are in none of the levels.
std::vector<LevelFeature> findLevelFeatures(const rt::Value& levels);

} // namespace levelcheck
