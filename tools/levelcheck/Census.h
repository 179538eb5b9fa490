#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace levelcheck {

// A kind of piece, obstacle, target or other thing in levels. For example, boxes of different colours are the same kind.
struct Kind {
    static constexpr std::size_t LEAST_LEVELS = 3; // each kind should occur in at least this number of levels

    std::string name;
    std::vector<int> levels; // numbers of the levels that contain this kind
};

// Returns all kinds that the game knows, each with the levels that contain it. Also returns the kinds that no level contains.
std::vector<Kind> census(const rt::Value& levels);

} // namespace levelcheck
