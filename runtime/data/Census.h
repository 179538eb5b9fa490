#pragma once

#include <cstddef>

// Returns how many objects of some kinds exist. Tests and benchmarks use these numbers to find leaks.
namespace rt::census {

std::size_t listeners(); // event listeners in all dispatchers, except listeners whose owner has ended
std::size_t timers();    // timers that are still running
std::size_t textures();

} // namespace rt::census
