#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace levelcheck {

// A kind of piece, obstacle, target or other thing in levels. Variants, such as boxes of different colours, are one kind.
struct Kind {
    static constexpr std::size_t LEAST_LEVELS = 3; // each kind should occur in at least this number of levels

    std::string name;
    std::vector<int> levels; // numbers of the levels that contain this kind
};

// Returns all kinds of pieces, obstacles, targets and other things that can occur in levels. The result also contains the kinds
// that none of these levels uses.
std::vector<Kind> census(const rt::Value& levels);

} // namespace levelcheck
