#pragma once

#include <cstddef>

// Counts objects that could leak unnoticed. For tests and benchmarks.
namespace rt::census {

std::size_t listeners(); // event listeners in all dispatchers, except listeners whose owner has ended
std::size_t timers();    // timers that will still fire
std::size_t textures();

} // namespace rt::census
