#pragma once

#include <stdexcept>

namespace monkey {

// A fault of the game. It ends the play of its seed.
struct Find : std::runtime_error {
    using runtime_error::runtime_error;
};

} // namespace monkey
