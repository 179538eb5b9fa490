#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace levelcheck {

// Something that a level can have. The colours and stages of one thing are one kind.
struct Kind {
    static constexpr std::size_t LEAST_LEVELS = 3; // of the whole game

    std::string name;
    std::vector<int> levels; // that have it
};

std::vector<Kind> census(const rt::Value& levels); // every type, ground, overlay, key, piece, mechanic and target

} // namespace levelcheck
