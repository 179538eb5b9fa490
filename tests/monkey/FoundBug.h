#pragma once

#include <stdexcept>

namespace monkey {

// Thrown when the monkey has found a bug. The message describes the bug. The game with this seed then ends.
struct FoundBug : std::runtime_error {
    using runtime_error::runtime_error;
};

} // namespace monkey
