#pragma once

#include <stdexcept>

namespace monkey {

// Thrown when the monkey has found a bug. The message describes the bug. The monkey then stops playing the current game.
struct FoundBug : std::runtime_error {
    using runtime_error::runtime_error;
};

} // namespace monkey
