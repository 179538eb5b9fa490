#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace levelcheck {

// Something that a level can contain. All colours and stages of a thing count as one kind.
struct Kind {
    static constexpr std::size_t LEAST_LEVELS = 3; // the game must have at least so many levels with each kind

    std::string name;
    std::vector<int> levels; // the levels that contain it
};

std::vector<Kind> census(const rt::Value& levels); // every type, ground, overlay, key, piece, mechanic and target

} // namespace levelcheck
