#pragma once

#include <cstddef>

// Functions that count existing objects. Tests and benchmarks use the numbers to find leaks.
namespace rt::census {

std::size_t listeners(); // event listeners in all dispatchers, except listeners whose owner was destroyed or disposed of
std::size_t timers();    // timers that are still running
std::size_t textures();

} // namespace rt::census
