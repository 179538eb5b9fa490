#pragma once

#include <cstddef>

// How much there is at present of what could pile up unseen. For tests and benchmarks.
namespace rt::census {

std::size_t listeners(); // of all dispatchers, as far as their owners live
std::size_t timers();    // that will still call
std::size_t textures();

} // namespace rt::census
