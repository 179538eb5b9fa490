#pragma once

#include <stdexcept>

namespace monkey {

// A bug found in the game. Throwing it ends the play with this seed.
struct Find : std::runtime_error {
    using runtime_error::runtime_error;
};

} // namespace monkey
